import { computed, shallowRef } from "vue";
import type { MessageId } from "../../../bridge/ids.ts";
import type { FavoriteMessage, PageForwardedMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import { usePushes } from "../listening.ts";
import { isRevoke } from "../message/state.ts";
import { getMessagesByIds } from "./messages.ts";

/** Whether the message that a window shows was recalled meanwhile. Favourites are copies, and stay. */
export function useRecalled(shown: () => Partial<PageMessage & Pick<FavoriteMessage, "collectionId">>) {
  const recalled = shallowRef<ReadonlySet<MessageId | undefined>>(new Set());
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "message/didRevoked") return;
    recalled.value = new Set([...recalled.value, ...eventData.messages.map(({ messageId }) => messageId)]);
  });
  return computed(() => !shown().collectionId && recalled.value.has(shown().messageId));
}

/**
 * What was copied or dragged, without the messages that have been recalled since. Nothing if none is left. Favourites
 * and what is in a record are copies, and stay.
 */
export async function withoutRecalled<Message extends PageForwardedMessage & Partial<FavoriteMessage>>(
  message: Message,
): Promise<Message | undefined> {
  const { forwardMessage, collectionId } = message;
  if (collectionId) return message;
  const items = forwardMessage?.messages ?? [];
  const ids = [message, ...items].flatMap(({ serverId }) => (serverId ? (serverId as MessageId) : []));
  const recalled = new Set<string | undefined>(
    (await getMessagesByIds(ids)).filter(isRevoke).map(({ messageId }) => messageId),
  );
  if (recalled.size === 0) return message;
  const messages = items.filter(({ serverId }) => !recalled.has(serverId));
  if (!forwardMessage || messages.length === 0 || recalled.has(message.serverId)) return undefined;
  return { ...message, forwardMessage: { ...forwardMessage, messages, count: messages.length } };
}
