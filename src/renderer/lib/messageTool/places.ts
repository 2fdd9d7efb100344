import type { ConversationId, MessageId } from "../../../bridge/ids.ts";

const places = new Map<ConversationId, MessageId>();

/** Where somebody reads older messages: the first one in sight. Nothing for whoever is at the newest. */
export const getConversationVisibleMsg = (id: ConversationId): MessageId | undefined => places.get(id);

export function setConversationVisibleMsg(id: ConversationId, messageId: MessageId | undefined): void {
  if (messageId) places.set(id, messageId);
  else places.delete(id);
}

export const forgetVisibleMessages = (): void => places.clear();
