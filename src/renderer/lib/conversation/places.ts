import type { ConversationId, MessageId } from "../../../bridge/ids.ts";

const places = new Map<ConversationId, { messageId: MessageId; bottom?: number }>();

/** The first message in sight of somebody who reads older ones. Nothing when they are at the newest. */
export const getConversationVisibleMsg = (id: ConversationId): MessageId | undefined => places.get(id)?.messageId;

/** How many pixels below the upper edge of the view that message ends. */
export const getVisibleMsgBottom = (id: ConversationId): number | undefined => places.get(id)?.bottom;

export function setConversationVisibleMsg(id: ConversationId, messageId: MessageId | undefined, bottom?: number): void {
  if (messageId) places.set(id, { messageId, bottom });
  else places.delete(id);
}

export const forgetVisibleMessages = (): void => places.clear();
