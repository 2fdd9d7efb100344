import { computed, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { useEnterRow } from "../../../components/choiceList/enterRow.ts";
import { buildKeyWordsList, loadKeySearch, nicknamesIn } from "../../../lib/conversation/peopleKeys.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useMessage } from "../../../store/modules/Message.ts";

const MOST_PEOPLE = 5;

const namesOf = ({ name, py, account, englishName, remarkName }: UserRecord, nickname?: string): string =>
  [name, py.replaceAll(" ", ""), account, englishName, remarkName, nickname].join(" ");

/** A person, or what was typed. */
export type Suggestion = UserRecord | string;

/** Suggestions for what was typed: people who have taken part, or a search for the words themselves. */
export function useSuggestions(
  conversation: ConversationRecord,
  typed: () => string,
  { offersPeople, offersWord }: { offersPeople: () => boolean; offersWord: boolean },
) {
  const people = shallowRef<readonly UserRecord[]>([]);
  /** The text for which these people were found. */
  const answered = ref("");
  const word = computed(() => typed().trim());
  const isOpen = ref(false);
  /** The number of the active suggestion. The text itself comes after the people. */
  const active = ref(0);

  const speakers = readSpeakers();
  /** The members, followed by those who have left. */
  async function readSpeakers() {
    const { conversationId } = conversation;
    const [{ mem }, { data }] = await Promise.all([
      useMessage().getCurrConvUsers({ convId: conversationId }),
      request("conversation/getFormerSpeakers", { conversationId }),
    ]);
    const former = await userPool.getsByUserIdArr(data.userIds ?? [], { arraytype: true });
    const listed: UserRecord[] = [...mem, ...former];
    return { listed, keys: buildKeyWordsList(listed, conversation) };
  }

  async function findPeople(asked: string): Promise<readonly UserRecord[]> {
    if (!asked || !offersPeople()) return [];
    const [isMeant, { listed, keys }] = await Promise.all([loadKeySearch(), speakers]);
    const found = listed.filter((_, at) => isMeant(keys[at]!.key, asked));
    // People whose names match come first, because Enter takes the first one. Others only match by another field.
    const nicknames = nicknamesIn(conversation);
    const { called = [], others = [] } = Object.groupBy(found, (one) =>
      isMeant(namesOf(one, nicknames.get(one.userId)), asked) ? "called" : "others",
    );
    return [...called, ...others].slice(0, MOST_PEOPLE);
  }

  const suggestions = computed((): readonly Suggestion[] => [...people.value, ...(offersWord ? [word.value] : [])]);
  const { moved, hasMoved, aim } = useEnterRow<Suggestion>({
    typed,
    highlighted: () => suggestions.value[active.value],
    areCurrent: () => answered.value === word.value,
    first: async (text) => (await findPeople(text.trim()))[0],
  });

  watch(typed, async () => {
    const asked = word.value;
    isOpen.value = asked !== "";
    const found = await findPeople(asked);
    if (asked !== word.value) return;
    const before = suggestions.value[active.value];
    people.value = found;
    answered.value = asked;
    active.value = hasMoved() && before !== undefined ? Math.max(0, suggestions.value.indexOf(before)) : 0;
  });

  const isShown = computed(() => isOpen.value && word.value !== "" && suggestions.value.length > 0);

  function move(step: 1 | -1): void {
    active.value = Math.max(0, Math.min(active.value + step, suggestions.value.length - 1));
    moved();
  }

  return { people, word, active, isShown, isOpen, move, aim };
}
