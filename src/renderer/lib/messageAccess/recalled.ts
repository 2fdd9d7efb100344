import { computed, shallowRef } from "vue";
import type { MessageId } from "../../../bridge/ids.ts";
import type { FavoriteMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import { usePushes } from "../listening.ts";

/** Whether the message that a window shows was recalled meanwhile. Favourites are copies, and stay. */
export function useRecalled(shown: () => Partial<PageMessage & Pick<FavoriteMessage, "collectionId">>) {
  const recalled = shallowRef<ReadonlySet<MessageId | undefined>>(new Set());
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "message/didRevoked") return;
    recalled.value = new Set([...recalled.value, ...eventData.messages.map(({ messageId }) => messageId)]);
  });
  return computed(() => !shown().collectionId && recalled.value.has(shown().messageId));
}
