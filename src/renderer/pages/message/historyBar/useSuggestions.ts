import { computed, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { buildKeyWordsList, loadKeySearch } from "../../../lib/conversation/peopleKeys.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Member } from "../chat/members/barRows.ts";

const MOST_PEOPLE = 5;

const namesOf = ({ name, py, account, englishName, remarkName }: Member): string =>
  [name, py, account, englishName, remarkName].join(" ");

/** Suggestions for the typed word: members, or a search for the word itself. */
export function useSuggestions(
  conversation: ConversationRecord,
  typed: () => string,
  { offersPeople, offersWord }: { offersPeople: () => boolean; offersWord: boolean },
) {
  const members = shallowRef<Member[]>([]);
  const keys = computed(() => buildKeyWordsList(members.value));
  const people = shallowRef<Member[]>([]);
  /** The last of several words, which is the one being typed. */
  const word = computed(() => typed().trim().split(/\s+/).at(-1) ?? "");
  const isOpen = ref(false);
  /** The number of the active suggestion. The word itself comes after the people. */
  const active = ref(0);

  async function readMembers(): Promise<void> {
    const { mem } = await useMessage().getCurrConvUsers({ convId: conversation.conversationId });
    members.value = mem.filter((row) => "userId" in row);
  }
  readMembers();

  async function look(): Promise<void> {
    const asked = word.value;
    if (!asked || !offersPeople()) {
      people.value = [];
    } else {
      const isMeant = await loadKeySearch();
      if (asked !== word.value || !offersPeople()) return;
      const found = members.value.filter((_, at) => isMeant(keys.value[at]!.key, asked));
      // People whose names match come first, because Enter takes the first one. Others only match by another field.
      const { called = [], others = [] } = Object.groupBy(found, (one) =>
        isMeant(namesOf(one), asked) ? "called" : "others",
      );
      people.value = [...called, ...others].slice(0, MOST_PEOPLE);
    }
    active.value = 0;
  }
  let looking = Promise.resolve();
  watch([typed, members], () => {
    looking = look();
  });
  watch(typed, () => {
    isOpen.value = word.value !== "";
  });

  const count = computed(() => people.value.length + Number(offersWord));
  const isShown = computed(() => isOpen.value && word.value !== "" && count.value > 0);

  function move(step: 1 | -1): void {
    active.value = Math.max(0, Math.min(active.value + step, count.value - 1));
  }

  return { people, word, active, isShown, isOpen, move, looked: () => looking };
}
