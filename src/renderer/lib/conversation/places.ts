import type { ConversationId, MessageId } from "../../../bridge/ids.ts";

const places = new Map<ConversationId, { messageId: MessageId; bottom?: number }>();

/** Where somebody reads older messages: the first one in sight. Nothing for whoever is at the newest. */
export const getConversationVisibleMsg = (id: ConversationId): MessageId | undefined => places.get(id)?.messageId;

/** How many pixels below the view's upper edge that message ends. */
export const getVisibleMsgBottom = (id: ConversationId): number | undefined => places.get(id)?.bottom;

export function setConversationVisibleMsg(id: ConversationId, messageId: MessageId | undefined, bottom?: number): void {
  if (messageId) places.set(id, { messageId, bottom });
  else places.delete(id);
}

export const forgetVisibleMessages = (): void => places.clear();
