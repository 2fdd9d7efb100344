import type { ConversationId, Id, UserId } from "../../bridge/ids.ts";

/**
 * Id of a conversation that is unique in the organisation. Pages use `ConversationId`, which is the same for everybody
 * in conversations with applications and assistants, although each person has one of their own.
 */
export type RoomId = Id<"room">;

const OWNER = "@";

export function roomOf(conversationId: ConversationId, owner: UserId): RoomId {
  return (/^[SRE]:/.test(conversationId) ? conversationId : conversationId + OWNER + owner) as RoomId;
}

export function conversationOf(room: RoomId): ConversationId {
  return room.split(OWNER)[0] as ConversationId;
}

export const isSingleChat = (room: string) => room.startsWith("S:");
export const isGroup = (room: string) => /^[RE]:/.test(room);

/** The peer in a single chat, or undefined for groups. In the chat with oneself it is `me`. */
export function peerIn(conversationId: ConversationId, me: UserId): UserId | undefined {
  if (!isSingleChat(conversationId)) return undefined;
  const [one, other] = conversationId.slice(2).split("_") as [UserId, UserId];
  return one === me ? other : one;
}
