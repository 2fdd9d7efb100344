import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { MessageFlag } from "../../common/codes/message.ts";
import { giveUp, noteSeen } from "../conversation/missed.ts";
import { type RoomId, roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";

/** Something that a person has read. It changes nothing the second time, and several may be noted in any order. */
export type Reading =
  | { kind: "seen"; conversationId: ConversationId; seenIds: readonly MessageId[]; givenUpTo?: MessageId }
  | { kind: "unmarked"; conversationId: ConversationId }
  | { kind: "confirmed"; messageIds: readonly MessageId[] }
  | { kind: "heard"; messageId: MessageId };

type ReadingOf<Kind extends Reading["kind"]> = Extract<Reading, { kind: Kind }>;

export function noteReading(change: Change, me: UserId, reading: Reading): void {
  if (reading.kind === "seen") see(change, me, reading);
  else if (reading.kind === "unmarked") takeBackMark(change, me, reading);
  else if (reading.kind === "confirmed") confirm(change, me, reading);
  else hear(change, me, reading);
}

/**
 * Only the messages in sight count as read, and nothing is told when that changes nothing. The mark "unread" stays:
 * whoever sets it has often seen them before, and this may be noted later.
 */
function see(change: Change, me: UserId, { conversationId, seenIds, givenUpTo }: ReadingOf<"seen">): void {
  const place = { room: roomOf(conversationId, me), me };
  const isNews = noteSeen(change, place, seenIds);
  const isGivenUp = givenUpTo !== undefined && giveUp(change, place, givenUpTo);
  if (isNews || isGivenUp) tellRoom(change, place.room, { only: [me] });
}

/** Takes back the mark "unread" that was set by hand. */
function takeBackMark(change: Change, me: UserId, { conversationId }: ReadingOf<"unmarked">): void {
  const room = roomOf(conversationId, me);
  const wasMarked = change.row`
    UPDATE seats SET is_marked_unread = 0 WHERE person = ${me} AND room = ${room} AND is_marked_unread RETURNING room`;
  if (wasMarked) tellRoom(change, room, { only: [me] });
}

/** The senders learn that their messages were read. */
function confirm(change: Change, me: UserId, { messageIds }: ReadingOf<"confirmed">): void {
  const confirmed = change.rows<{ message: number }>`
    INSERT INTO marks (message, person, is_confirmed)
    SELECT number, ${me}, 1 FROM json_each(${JSON.stringify(messageIds)}) AS asked
    CROSS JOIN messages ON messages.id = asked.value
    JOIN seats ON seats.person = ${me} AND seats.room = messages.room AND number > after AND number <= until
    WHERE sender <> ${me} AND counts
      AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = number AND person = ${me})
    ON CONFLICT DO UPDATE SET is_confirmed = 1 WHERE NOT is_confirmed RETURNING message`;
  const numbers = JSON.stringify(confirmed.map(({ message }) => message));
  const read = change.rows<{ id: MessageId; room: RoomId; sender: UserId; flag: number }>`
    UPDATE messages SET confirmations = min(confirmations + 1, recipients)
    WHERE number IN (SELECT value FROM json_each(${numbers})) RETURNING id, room, sender, flag`;
  for (const [room, messages] of Map.groupBy(read, (message) => message.room)) {
    const tell = (userId: UserId, concerned: typeof messages) =>
      change.announce("messagesRead", { ids: concerned.map(({ id }) => id), userIds: [userId], msgtype: 1 });
    tell(me, messages);
    for (const [sender, own] of Map.groupBy(messages, (message) => message.sender)) tell(sender, own);
    const wantedReceipt = messages.some(({ flag }) => flag & MessageFlag.kEnterNeedReadMode);
    if (wantedReceipt) tellRoom(change, room, { only: [me] });
  }
}

/** A voice message was played, or a missed call was seen. */
function hear(change: Change, me: UserId, { messageId }: ReadingOf<"heard">): void {
  const heard = change.row`
    INSERT INTO marks (message, person, is_heard)
    SELECT number, ${me}, 1 FROM messages JOIN seats ON seats.room = messages.room AND person = ${me}
    WHERE id = ${messageId} ON CONFLICT DO UPDATE SET is_heard = 1 WHERE NOT is_heard RETURNING message`;
  if (heard) change.announce("messagesRead", { ids: [messageId], userIds: [me], msgtype: 0 });
}
