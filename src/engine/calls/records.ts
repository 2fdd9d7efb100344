import type { VoipMember, VoipRoom } from "../../bridge/commands/calls.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import type { Push } from "../events.ts";

export interface CallRoom {
  id: string;
  type: VoipRoomType;
  name: string;
  conversation: ConversationId;
  creator: UserId;
  /** When the first person answered, or null. */
  answered: number | null;
  /** Who is presenting: `document`, or the screen if that is null. */
  presenter: UserId | null;
  document: string | null;
}

/** How members on computers are marked. Pages expect landscape pictures from them, and portrait ones from phones. */
const DESKTOP = { platform: 1400, device: 64 } as const;

const { kSingleVideoType, kSingleVoiceType, kMultiVideoType, kMultiVoiceType } = VoipRoomType;
export const isRemote = (type: VoipRoomType) =>
  type === VoipRoomType.kRemoteAssistAsk || type === VoipRoomType.kRemoteAssistInvite;
export const isMeeting = (type: VoipRoomType) =>
  type === VoipRoomType.kConference || type === VoipRoomType.kConferenceVideo;
export const isGroupCall = (type: VoipRoomType) => type === kMultiVideoType || type === kMultiVoiceType;
export const isVideo = (type: VoipRoomType) =>
  type === kSingleVideoType || type === kMultiVideoType || type === VoipRoomType.kConferenceVideo;

export function roomById(organisation: Reader, roomId: string | number): CallRoom | undefined {
  return organisation.row<CallRoom>`SELECT * FROM call_rooms WHERE id = ${String(roomId)}`;
}

/** The call or meeting in which somebody is. Nobody is in two. Rooms that only ring do not count. */
export function roomWith(organisation: Reader, person: UserId): CallRoom | undefined {
  return organisation.row<CallRoom>`
    SELECT call_rooms.* FROM call_members JOIN call_rooms ON id = room
    WHERE person = ${person} AND status = ${Status.kEnterStatus}`;
}

/** The same for the person who asks. Fails when they are in none. */
export function ownRoom(organisation: Reader, me: UserId): CallRoom {
  const room = roomWith(organisation, me);
  if (!room) throw new Refusal(FAILED);
  return room;
}

export function statusIn(organisation: Reader, roomId: string, person: UserId): number | undefined {
  return organisation.row<{ status: number }>`
    SELECT status FROM call_members WHERE room = ${roomId} AND person = ${person}`?.status;
}

interface Seat {
  userId: UserId;
  status: VoipMember["status"];
  exitReason: number;
  hasVideo: number;
  isTalking: number;
}

export function memberList(organisation: Reader, roomId: string): VoipMember[] {
  const seats = organisation.rows<Seat>`
    SELECT person AS userId, status, exit_reason AS exitReason, has_video AS hasVideo, is_talking AS isTalking
    FROM call_members WHERE room = ${roomId} ORDER BY place`;
  return seats.map(({ userId, status, exitReason, hasVideo, isTalking }) => ({
    userId,
    status,
    exitReason: status === Status.kExitStatus ? exitReason : 0,
    isOpenVideo: hasVideo === 1,
    video: hasVideo === 1,
    mute: isTalking === 0,
    platform: DESKTOP.platform,
    isPstn: false,
    isInsyscall: false,
  }));
}

export function recordOf(organisation: Reader, { id, type, name, conversation, creator }: CallRoom): VoipRoom {
  return {
    roomId: id,
    roomType: type,
    name,
    conversationId: conversation,
    creatorId: creator,
    memberList: memberList(organisation, id),
    otherDevice: type === kSingleVideoType || type === kSingleVoiceType ? DESKTOP.device : 0,
    pvConference: { presenterId: isMeeting(type) ? creator : "" },
  };
}

export function tell(change: Change, userIds: UserId[], push: Push): void {
  if (userIds.length > 0) change.announce("callNews", { userIds, push });
}

export function tellOthers(change: Change, { id }: CallRoom, person: UserId, push: Push): void {
  const others = memberList(change, id).filter(
    ({ userId, status }) => userId !== person && status === Status.kEnterStatus,
  );
  tell(
    change,
    others.map(({ userId }) => userId),
    push,
  );
}
