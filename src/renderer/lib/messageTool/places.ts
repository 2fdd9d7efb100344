import type { ConversationId, MessageId } from "../../../bridge/ids.ts";

const places = new Map<ConversationId, { messageId: MessageId; top: number }>();

/** Where somebody reads older messages: the first one in sight. Nothing for whoever is at the newest. */
export const getConversationVisibleMsg = (id: ConversationId): MessageId | undefined => places.get(id)?.messageId;

/** How many pixels below the view's upper edge that message begins. */
export const getVisibleMsgTop = (id: ConversationId): number => places.get(id)?.top ?? 0;

export function setConversationVisibleMsg(id: ConversationId, messageId: MessageId | undefined, top = 0): void {
  if (messageId) places.set(id, { messageId, top });
  else places.delete(id);
}

export const forgetVisibleMessages = (): void => places.clear();
