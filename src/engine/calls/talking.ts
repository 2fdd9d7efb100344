import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { VoipErrorType, VoipRoomType } from "../../common/codes/call.ts";
import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { MOST_IN_CALL } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { isGroup } from "../conversation/rooms.ts";
import type { Reader } from "../data/database.ts";
import { meetingIn } from "../meetings/records.ts";
import { policy } from "../profile/policies.ts";
import { isOpenToGroup } from "./chatLines.ts";
import { leaveRooms } from "./leaving.ts";
import { endMedia } from "./media.ts";
import { conversationOfCall, isMember, refuseUnreachable } from "./reaching.ts";
import {
  type CallRoom,
  isGroupCall,
  isMeeting,
  isRemote,
  isVideo,
  memberList,
  recordOf,
  roomById,
  roomWith,
  statusIn,
  tell,
} from "./records.ts";
import { endUnansweredCallsSoon, openRoom, ring } from "./ringing.ts";
import { enter, leave, refuseBeyondLimit, tellMembers, turnIntoGroupCall } from "./rooms.ts";

type TalkingCommand =
  | "voip/createVoipRoom"
  | "voip/enterVoipRoom"
  | "voip/rejectEnterVoipRoom"
  | "voip/getCurrentRoom"
  | "voip/closeVoipRoom"
  | "voip/voipAddMember"
  | "voip/checkVoipMeetingBar";

export const talking: Handlers<Pick<CallCommands, TalkingCommand>> = {
  "voip/createVoipRoom": ({ conversationId, userIds, voipType }, context) => {
    const { organisation, me } = context;
    const others = [...new Set(userIds)].filter((userId) => userId !== me);
    const type = typeFor(voipType, others.length);
    // Remote help has a switch of its own, by which pages offer it.
    const isAllowed = isRemote(type) || policy(organisation, "allowsCalls");
    if (!isAllowed || others.length === 0 || others.length >= MOST_IN_CALL) throw new Refusal(FAILED);
    const created = organisation.commit((change) => {
      refuseSecondCall(change, me);
      const coming = callFrom(change, others[0]!, me, type);
      if (coming) {
        tell(change, [me], { eventName: "voip/roomInviteTimeOut", eventData: { roomId: coming.id } });
        enter(change, coming, me, isVideo(type));
        return coming.id;
      }
      refuseUnreachable(change, me, others, conversationId);
      const conversation = conversationOfCall(change, me, others, conversationId);
      const name = nameFor(change, type, conversation, me);
      return openRoom(change, { type, name, conversation, creator: me }, others);
    });
    endUnansweredCallsSoon(context);
    return new AnswerWithFields({ roomId: created, roomType: type }, undefined);
  },

  "voip/enterVoipRoom": ({ roomId, reenter, isOpenVideo }, { organisation, session, me }) =>
    organisation.commit((change) => {
      const room = roomById(change, roomId);
      if (!room || !mayEnter(change, room, me, reenter)) throw new Refusal(FAILED);
      const current = roomWith(change, me);
      if (current && current.id !== room.id) throw new Refusal(VoipErrorType.kMultiTerminalTalking);
      session.roomsToLeave.delete(room.id);
      if (!current) enter(change, room, me, isOpenVideo);
      return new AnswerWithFields({ roomType: roomById(change, room.id)!.type }, undefined);
    }),

  "voip/rejectEnterVoipRoom": ({ roomId }, { organisation, me }) =>
    organisation.commit((change) => {
      if (statusIn(change, String(roomId), me) === Status.kWaitStatus) {
        leave(change, String(roomId), me, ExitReason.kREJECT_HANGSUP);
      }
    }),

  "voip/getCurrentRoom": (args, context) => {
    const { organisation, me } = context;
    const roomId = args?.roomId;
    const room = roomId ? roomById(organisation, roomId) : roomWith(organisation, me);
    if (!room || !statusIn(organisation, room.id, me)) throw new Refusal(FAILED);
    const meeting = isMeeting(room.type) ? meetingIn(context, room.id) : undefined;
    return new AnswerWithFields({ ...recordOf(organisation, room), ...(meeting && { meeting }) }, undefined);
  },

  "voip/closeVoipRoom": ({ roomId }, context) => {
    const { session, log, push } = context;
    session.roomsToLeave.add(String(roomId));
    for (const order of endMedia(session, String(roomId))) push(order);
    try {
      leaveRooms(context);
    } catch (error) {
      log.note(3, `[calls] left later: ${error}`); // `checkCallMembers` tries again
    }
  },

  "voip/voipAddMember": ({ userIds, roomId }, context) => {
    const { organisation, me } = context;
    organisation.commit((change) => {
      const room = roomById(change, roomId);
      const isIn = room && statusIn(change, room.id, me) === Status.kEnterStatus;
      if (!isIn || isRemote(room.type) || isMeeting(room.type)) throw new Refusal(FAILED);
      const known = memberList(change, room.id).map(({ userId }) => userId);
      const added = userIds.filter((userId) => !known.includes(userId));
      refuseBeyondLimit(change, room, new Set(added).size);
      refuseUnreachable(change, me, added, room.conversation);
      ring(change, room, me, userIds);
      turnIntoGroupCall(change, room.id);
      tellMembers(change, room.id, 1);
    });
    endUnansweredCallsSoon(context);
  },

  "voip/checkVoipMeetingBar": ({ conversationId }, { organisation, me }) => {
    const room = isMember(organisation, conversationId, me) ? callOfGroup(organisation, conversationId) : undefined;
    if (!room) throw new Refusal(FAILED);
    const present = memberList(organisation, room.id).filter(({ status }) => status === Status.kEnterStatus);
    const count = present.length;
    return {
      meetingId: room.id,
      isShow: !present.some(({ userId }) => userId === me),
      isMeeting: false,
      isVideo: isVideo(room.type),
      roomId: room.id,
      creatorId: room.creator,
      voipBuffer: "",
      voipMeetingBarTips: isVideo(room.type)
        ? i18n.t("{count}人正在视频通话", { count })
        : i18n.t("{count}人正在语音通话", { count }),
    };
  },
};

function typeFor(voipType: 0 | 1 | 2 | 3, others: number): VoipRoomType {
  if (voipType > 1 && others > 1) throw new Refusal(FAILED);
  switch (voipType) {
    case 0:
      return others > 1 ? VoipRoomType.kMultiVoiceType : VoipRoomType.kSingleVoiceType;
    case 1:
      return others > 1 ? VoipRoomType.kMultiVideoType : VoipRoomType.kSingleVideoType;
    case 2:
      return VoipRoomType.kRemoteAssistAsk;
    case 3:
      return VoipRoomType.kRemoteAssistInvite;
    default:
      throw new Refusal(FAILED);
  }
}

function nameFor(organisation: Reader, type: VoipRoomType, conversation: ConversationId, creator: UserId): string {
  const group = isGroupCall(type)
    ? organisation.row<{ name: string }>`SELECT name FROM rooms WHERE id = ${conversation} AND name <> ''`
    : undefined;
  return (group ?? organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${creator}`)?.name ?? "";
}

function callOfGroup(organisation: Reader, conversation: ConversationId): CallRoom | undefined {
  const rooms = organisation.rows<CallRoom>`SELECT * FROM call_rooms WHERE conversation = ${conversation}`;
  return rooms.find(isOpenToGroup);
}

/**
 * The open call from `caller` to `me`, if there is one. If two people call each other at the same moment, the second
 * call enters the first instead of finding the other one busy.
 */
function callFrom(organisation: Reader, caller: UserId, me: UserId, type: VoipRoomType): CallRoom | undefined {
  const room = roomWith(organisation, caller);
  const isForTwo = type === VoipRoomType.kSingleVideoType || type === VoipRoomType.kSingleVoiceType;
  if (!isForTwo || room?.type !== type || room.creator !== caller) return undefined;
  return statusIn(organisation, room.id, me) === Status.kWaitStatus ? room : undefined;
}

function refuseSecondCall(organisation: Reader, me: UserId): void {
  if (roomWith(organisation, me)) throw new Refusal(VoipErrorType.kMultiTerminalTalking);
}

/**
 * Calls can be entered by people who are rung; a group's call also by all members of the group and by those who were in
 * it before. For meetings see `enterMeeting`.
 */
function mayEnter(organisation: Reader, room: CallRoom, me: UserId, reenter: boolean): boolean {
  if (isMeeting(room.type)) return false;
  const status = statusIn(organisation, room.id, me);
  if (status === Status.kWaitStatus || status === Status.kEnterStatus) return true;
  if (!reenter || !isGroupCall(room.type)) return false;
  return status !== undefined || (isGroup(room.conversation) && isMember(organisation, room.conversation, me));
}
