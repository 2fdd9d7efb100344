/*
 * Turns typed text into a filtered list of members. Each change of the keyword restarts a timer,
 * and search can also be called directly, which cancels the pending one.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../../bridge/conversation.ts";
import { buildKeyWordsList, loadKeySearch } from "../../../../lib/conversation/peopleKeys.ts";
import type { Member } from "./barRows.ts";

const RESTS_AFTER_MS = 300;

/** Finds members of the group after a pause in typing. */
export function useMemberSearch(people: () => readonly Member[], group: () => ConversationRecord) {
  const text = ref("");
  const keyword = computed(() => text.value.trim());
  const found = shallowRef<readonly Member[]>();
  const keys = computed(() => buildKeyWordsList([...people()], group()));
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function search(): Promise<void> {
    clearTimeout(timer);
    const asked = keyword.value;
    const isMeant = await loadKeySearch();
    // Loading takes time, so an answer for a keyword that has changed since is dropped.
    if (!asked || asked !== keyword.value) return;
    // Keys are matched by position, so they must be built from the same list in the same order.
    found.value = people().filter((_, at) => isMeant(keys.value[at]!.key, asked));
  }

  watch(keyword, (typed) => {
    clearTimeout(timer);
    if (typed) timer = setTimeout(search, RESTS_AFTER_MS);
    else found.value = undefined;
  });
  // New members refresh only a result that is already shown.
  watch(people, () => found.value && search());
  onScopeDispose(() => clearTimeout(timer));

  return { text, found, search };
}
