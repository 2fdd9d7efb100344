import type { ConversationId, Id, UserId } from "../../bridge/ids.ts";

/**
 * Names a conversation among those of everybody. Clients know their conversations with applications and assistants
 * under the same ids, although each person has one of their own.
 */
export type RoomId = Id<"room">;

const OWNER = "@";

export function roomOf(conversationId: ConversationId, owner: UserId): RoomId {
  return (/^[SRE]:/.test(conversationId) ? conversationId : conversationId + OWNER + owner) as RoomId;
}

export function conversationOf(room: RoomId): ConversationId {
  return room.split(OWNER)[0] as ConversationId;
}

/** Both sides come to the same id. */
export function singleChatOf(one: UserId, other: UserId): ConversationId {
  return `S:${[one, other].sort().join("_")}` as ConversationId;
}

export const isSingleChat = (room: string) => room.startsWith("S:");
export const isGroup = (room: string) => /^[RE]:/.test(room);

/** The other one in a single chat, or nothing. In the own chat that is oneself. */
export function peerIn(conversationId: ConversationId, me: UserId): UserId | undefined {
  if (!isSingleChat(conversationId)) return undefined;
  const [one, other] = conversationId.slice(2).split("_") as [UserId, UserId];
  return one === me ? other : one;
}
