import type { MessageContent } from "../../bridge/message.ts";
import { PVMergeSingleRecordType as Outcome } from "../../common/codes/call.ts";
import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { ContentType } from "../../common/codes/message.ts";
import { isGroup, roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import type { Sentence } from "../message/checking.ts";
import { post } from "../message/posting.ts";
import { timeOfRooms } from "../timekeeping.ts";
import { type CallRoom, isGroupCall, isMeeting, isRemote, isVideo, memberList } from "./rooms.ts";

/** Everybody in the group can join: their chat says so as long as it runs. */
export const isOpenToGroup = ({ type, conversation }: CallRoom) => isGroupCall(type) && isGroup(conversation);

export function writeBeginning(change: Change, room: CallRoom): void {
  if (isOpenToGroup(room))
    writeLine(change, room, isVideo(room.type) ? "{name}发起了视频通话" : "{name}发起了语音通话");
}

/** What the chat keeps of a call. Two people are told how it went, each from their own side. */
export function writeEnd(change: Change, room: CallRoom): void {
  if (isOpenToGroup(room)) writeLine(change, room, isVideo(room.type) ? "视频通话已结束" : "语音通话已结束");
  else if (!isMeeting(room.type) && room.conversation !== "") writeRecord(change, room);
}

function writeLine(change: Change, room: CallRoom, text: string): void {
  const content = { contentType: ContentType.kPVMergeMultiMsg, controlContent: "", word: "" };
  write(change, room, content, { text, person: room.creator });
}

function writeRecord(change: Change, room: CallRoom): void {
  const recordType = outcomeOf(change, room);
  const content = { contentType: ContentType.kPVMergeSingleMsg, word: "", inviteType: room.type, recordType };
  write(change, room, content, sentenceFor(recordType, isRemote(room.type), durationOf(change, room)));
}

function write(change: Change, { conversation, creator }: CallRoom, content: MessageContent, sentence: Sentence): void {
  const room = roomOf(conversation, creator);
  post(change, { room, sender: creator, content, sentence, session: undefined });
  tellRoom(change, room);
}

type Ending = typeof Outcome.kSingle_Record_Cancel | 2 | 3 | 5;

function outcomeOf(change: Change, { id, creator, answered }: CallRoom): Ending {
  if (answered !== null) return Outcome.kSingle_Record_Finish;
  const others = memberList(change, id).filter(({ userId }) => userId !== creator);
  if (others.some(({ exitReason }) => exitReason === ExitReason.kREJECT_HANGSUP)) return Outcome.kSingle_Record_Reject;
  const isCancelled = others.some(({ status }) => status === Status.kWaitStatus);
  return isCancelled ? Outcome.kSingle_Record_Cancel : Outcome.kSingle_Record_Missed;
}

function sentenceFor(outcome: Ending, isHelp: boolean, duration: string): Sentence {
  switch (outcome) {
    case Outcome.kSingle_Record_Cancel:
      return { text: "已取消", toOthers: "对方已取消" };
    case Outcome.kSingle_Record_Reject:
      return { text: "对方已拒绝", toOthers: "已拒绝" };
    case Outcome.kSingle_Record_Missed:
      return { text: "对方未接听", toOthers: "未接听" };
    default:
      return { text: isHelp ? "远程协助时长 {duration}" : "通话时长 {duration}", values: { duration } };
  }
}

function durationOf(change: Change, { answered }: CallRoom): string {
  const seconds = Math.max(0, Math.floor((timeOfRooms(change) - (answered ?? 0)) / 1000));
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  const shown = parts[0] === 0 ? parts.slice(1) : parts;
  return shown.map((part) => String(part).padStart(2, "0")).join(":");
}
