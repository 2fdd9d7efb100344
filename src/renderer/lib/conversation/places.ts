import type { ConversationId, MessageId } from "../../../bridge/ids.ts";

interface Place {
  messageId: MessageId;
  bottom?: number;
  /** How many messages were unread when the conversation was left. */
  unreadCount?: number;
}

const places = new Map<ConversationId, Place>();

/** The first message in sight of somebody who reads older ones. Nothing when they are at the newest. */
export const getConversationVisibleMsg = (id: ConversationId): MessageId | undefined => places.get(id)?.messageId;

/** How many pixels below the upper edge of the view that message ends. */
export const getVisibleMsgBottom = (id: ConversationId): number | undefined => places.get(id)?.bottom;

export function setConversationVisibleMsg(id: ConversationId, messageId: MessageId | undefined, bottom?: number): void {
  if (messageId) places.set(id, { messageId, bottom });
  else places.delete(id);
}

export function leavePlace(id: ConversationId, unreadCount: number): void {
  const place = places.get(id);
  if (place) place.unreadCount = unreadCount;
}

/** The place at which the conversation was left, unless more has come since: then people are led to the newest. */
export function placeLeft(id: ConversationId, unreadCount: number): MessageId | undefined {
  const place = places.get(id);
  return place && unreadCount <= (place.unreadCount ?? 0) ? place.messageId : undefined;
}

export const forgetVisibleMessages = (): void => places.clear();
