import { computed, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { buildKeyWordsList, loadKeySearch } from "../../../lib/conversation/peopleKeys.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Member } from "../chat/members/barRows.ts";

const MOST_PEOPLE = 5;

const namesOf = ({ name, py, account, englishName, remarkName }: Member): string =>
  [name, py, account, englishName, remarkName].join(" ");

/** What the word that is being typed may mean: a member, or a part of what was said. */
export function useSuggestions(
  conversation: ConversationRecord,
  typed: () => string,
  { offersPeople, offersWord }: { offersPeople: () => boolean; offersWord: boolean },
) {
  const members = shallowRef<Member[]>([]);
  const keys = computed(() => buildKeyWordsList(members.value));
  const people = shallowRef<Member[]>([]);
  /** Of several words the last one: it is the one in question. */
  const word = computed(() => typed().trim().split(/\s+/).at(-1) ?? "");
  const isOpen = ref(false);
  /** After the people comes the word. */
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
      // Enter takes the first: not somebody who only says something like it of themselves.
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
