import { computed } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { nameInConversation } from "../../../lib/conversation/userNames.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { usePeople } from "../../avatar/people.ts";

/** The names of people in a conversation. Empty for people who are not loaded yet. */
export function useNames(ids: () => readonly UserId[], conversation: () => ConversationRecord | undefined) {
  const viewer = computed(currentViewer);
  const personOf = usePeople(ids);
  const nameOf = (id: UserId, { plain = false } = {}) =>
    nameInConversation(personOf(id), viewer.value, conversation(), plain);
  return { nameOf, personOf };
}
