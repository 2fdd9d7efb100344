import { computed, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { useEnterAim } from "../../../components/choiceList/enterAim.ts";
import { buildKeyWordsList, loadKeySearch } from "../../../lib/conversation/peopleKeys.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Member } from "../chat/members/barRows.ts";

const MOST_PEOPLE = 5;

const namesOf = ({ name, py, account, englishName, remarkName }: Member): string =>
  [name, py, account, englishName, remarkName].join(" ");

/** Of several words, the one being typed. */
const lastWord = (text: string): string => text.trim().split(/\s+/).at(-1) ?? "";

/** A member, or the typed word itself. */
export type Suggestion = Member | string;

/** Suggestions for the typed word: members, or a search for the word itself. */
export function useSuggestions(
  conversation: ConversationRecord,
  typed: () => string,
  { offersPeople, offersWord }: { offersPeople: () => boolean; offersWord: boolean },
) {
  const people = shallowRef<readonly Member[]>([]);
  /** The word for which these people were found. */
  const answered = ref("");
  const word = computed(() => lastWord(typed()));
  const isOpen = ref(false);
  /** The number of the active suggestion. The word itself comes after the people. */
  const active = ref(0);

  const members = readMembers();
  async function readMembers() {
    const { mem } = await useMessage().getCurrConvUsers({ convId: conversation.conversationId });
    const listed = mem.filter((row) => "userId" in row);
    return { listed, keys: buildKeyWordsList(listed) };
  }

  async function findPeople(asked: string): Promise<readonly Member[]> {
    if (!asked || !offersPeople()) return [];
    const [isMeant, { listed, keys }] = await Promise.all([loadKeySearch(), members]);
    const found = listed.filter((_, at) => isMeant(keys[at]!.key, asked));
    // People whose names match come first, because Enter takes the first one. Others only match by another field.
    const { called = [], others = [] } = Object.groupBy(found, (one) =>
      isMeant(namesOf(one), asked) ? "called" : "others",
    );
    return [...called, ...others].slice(0, MOST_PEOPLE);
  }

  const suggestions = computed((): readonly Suggestion[] => [...people.value, ...(offersWord ? [word.value] : [])]);
  const { moved, hasMoved, aim } = useEnterAim<Suggestion>({
    typed,
    highlighted: () => suggestions.value[active.value],
    areCurrent: () => answered.value === word.value,
    first: async (text) => (await findPeople(lastWord(text)))[0],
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
