/*
 * Writes the beginning and the end of a call into the chat as messages. A call that is open to its
 * group gets a line for each. At the end, a call in another chat gets one record of its outcome,
 * and a call without a chat gets a record in a chat of two for each person who missed it; a
 * meeting that is not open to a group gets nothing. All of it runs within the caller's change, and
 * every message is posted first and then told to its room.
 */
import type { VoipMember } from "../../bridge/commands/calls.ts";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { PVMergeSingleRecordType, VoipRoomType } from "../../common/codes/call.ts";
import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { ContentType } from "../../common/codes/message.ts";
import { provideSingleChat } from "../conversation/creating.ts";
import { conversationOf, isGroup, roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import type { Sentence } from "../message/checking.ts";
import { post } from "../message/posting.ts";
import { timeOfRooms } from "../timekeeping.ts";
import { type CallRoom, isGroupCall, isMeeting, isRemote, isVideo, memberList } from "./records.ts";

/** Calls that everybody in the group can join, whether they were rung or not. */
export const isOpenToGroup = ({ type, conversation }: CallRoom) => isGroupCall(type) && isGroup(conversation);

/**
 * A call that is not open to a group writes nothing here; its record can only come with its end.
 */
export function writeBeginning(change: Change, room: CallRoom): void {
  if (isOpenToGroup(room))
    writeLine(change, room, isVideo(room.type) ? "{name}发起了视频通话" : "{name}发起了语音通话");
}

/** Writes into the chat how a call went. Of two people each reads it from their own side. */
export function writeEnd(change: Change, room: CallRoom): void {
  // The creator is left out, because the outcome is judged by the people who were called.
  const others = memberList(change, room.id).filter(({ userId }) => userId !== room.creator);
  if (isOpenToGroup(room)) writeLine(change, room, isVideo(room.type) ? "视频通话已结束" : "语音通话已结束");
  else if (isMeeting(room.type)) return;
  else if (room.conversation !== "") writeRecord(change, room, others);
  else for (const one of others.filter(wasMissedBy)) writeRecord(change, asCallOfTwo(change, room, one.userId), [one]);
}

/**
 * This includes somebody who refused and is not in the call: their record then says that they
 * refused. Whoever is in the call or left it by hanging up gets none.
 */
const wasMissedBy = ({ status, exitReason }: VoipMember) =>
  status !== Status.kEnterStatus && exitReason !== ExitReason.kQUIT_HANGSUP;

/** Several people who have no group in common read in their own chats that they were called. */
function asCallOfTwo(change: Change, room: CallRoom, other: UserId): CallRoom {
  const type = isVideo(room.type) ? VoipRoomType.kSingleVideoType : VoipRoomType.kSingleVoiceType;
  const conversation = conversationOf(provideSingleChat(change, room.creator, other));
  // Without `answered` the outcome follows from this one person's state. Otherwise a call that
  // somebody else answered would be recorded as finished for a person who missed it.
  return { ...room, type, conversation, answered: null };
}

function writeLine(change: Change, room: CallRoom, text: string): void {
  const content = { contentType: ContentType.kPVMergeMultiMsg, controlContent: "", word: "" };
  write(change, room, content, { text, person: room.creator });
}

function writeRecord(change: Change, room: CallRoom, others: readonly VoipMember[]): void {
  const recordType = outcomeOf(room, others);
  const content = { contentType: ContentType.kPVMergeSingleMsg, word: "", inviteType: room.type, recordType };
  // Just the first person's exit reason is passed on, which is exact in a call of two. With an
  // empty list it is undefined, and `sentenceFor` uses 0.
  const message = write(change, room, content, sentenceFor(change, room, recordType, others[0]?.exitReason));
  // A cancelled or missed call gets no marks, so it still counts as unread for the others.
  if (recordType === FINISHED || recordType === REFUSED) markKnown(change, message);
}

function write(
  change: Change,
  { conversation, creator }: CallRoom,
  content: MessageContent,
  sentence: Sentence,
): MessageId {
  // The creator is the sender whoever ended the call. That is why `text` in the sentences speaks
  // from the creator's side and `toOthers` from the other one.
  const room = roomOf(conversation, creator);
  const message = post(change, { room, sender: creator, content, sentence, session: undefined });
  tellRoom(change, room);
  return message;
}

/** Whoever has answered or refused the call knows of it: the message must not count as unread for them. */
function markKnown(change: Change, message: MessageId): void {
  // This goes by the seats of the message's room, not by the members of the call: each seat except
  // the sender's gets a mark.
  change.run`
    INSERT INTO marks (message, person, is_heard)
    SELECT number, person, 1 FROM messages JOIN seats ON seats.room = messages.room
    WHERE id = ${message} AND person <> sender`;
}

const {
  kSingle_Record_Cancel: CANCELLED,
  kSingle_Record_Reject: REFUSED,
  kSingle_Record_Missed: MISSED,
  kSingle_Record_Finish: FINISHED,
} = PVMergeSingleRecordType;

/**
 * The order decides: an answered call is finished whatever became of its members. Without an
 * answer, one refusal outweighs everything else, then one person who is still waiting makes it
 * cancelled, and what remains was missed.
 */
function outcomeOf({ answered }: CallRoom, others: readonly VoipMember[]) {
  if (answered !== null) return FINISHED;
  if (others.some(({ exitReason }) => exitReason === ExitReason.kREJECT_HANGSUP)) return REFUSED;
  return others.some(({ status }) => status === Status.kWaitStatus) ? CANCELLED : MISSED;
}

function sentenceFor(change: Change, room: CallRoom, outcome: ReturnType<typeof outcomeOf>, why = 0): Sentence {
  switch (outcome) {
    case CANCELLED:
      return { text: "已取消", toOthers: "对方已取消" };
    case REFUSED:
      return { text: "对方已拒绝", toOthers: "已拒绝" };
    case MISSED:
      // Only the creator reads the reason. One that is not in the map falls back to the general
      // text.
      return { text: WHY_MISSED.get(why) ?? "对方未接听", toOthers: "未接听" };
    case FINISHED: {
      const values = { duration: durationOf(change, room) };
      return { text: isRemote(room.type) ? "远程协助时长 {duration}" : "通话时长 {duration}", values };
    }
  }
}

const WHY_MISSED = new Map<number, string>([
  [ExitReason.kBusy, "对方正在通话中"],
  [ExitReason.kLogout, "对方未登录"],
  [ExitReason.kNotSupportRemoteAssist, "对方未开启远程协助"],
]);

function durationOf(change: Change, { answered }: CallRoom): string {
  // The difference is in milliseconds, and a negative one counts as 0. For 3,725,000 ms this gives
  // 3725 seconds, the parts 1, 2 and 5, and the text "01:02:05". Below an hour the first part is
  // dropped: 65 seconds become "01:05".
  const seconds = Math.max(0, Math.floor((timeOfRooms(change) - (answered ?? 0)) / 1000));
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  const shown = parts[0] === 0 ? parts.slice(1) : parts;
  return shown.map((part) => String(part).padStart(2, "0")).join(":");
}
