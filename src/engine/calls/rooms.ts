import { randomInt } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { MemberChange } from "../../bridge/pushes.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { MOST_IN_CALL } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, PlainRefusal, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import type { Push } from "../events.ts";
import { tellMeeting } from "../meetings/telling.ts";
import { timeOfRooms } from "../timekeeping.ts";
import { isOpenToGroup, writeBeginning, writeEnd } from "./chatLines.ts";
import { endPresentation } from "./presentation.ts";
import { type CallRoom, isMeeting, isRemote, isVideo, memberList, roomById, statusIn, tell } from "./records.ts";

const { kSingleVideoType, kSingleVoiceType } = VoipRoomType;

export type NewRoom = Pick<CallRoom, "type" | "name" | "conversation" | "creator">;

/** Adds a room without members. */
export function addRoom(change: Change, { type, name, conversation, creator }: NewRoom): CallRoom {
  const id = String(randomInt(1e12, 2 ** 48 - 1));
  return change.row<CallRoom>`
    INSERT INTO call_rooms (id, type, name, conversation, creator)
    VALUES (${id}, ${type}, ${name}, ${conversation}, ${creator}) RETURNING *`!;
}

/** Counts as a sign of the person's client: others may still remember how long it was silent. */
export function takePlace(change: Change, { id, type }: CallRoom, person: UserId, status: number): void {
  change.run`
    INSERT INTO call_members (room, person, place, status, rung, has_video)
    VALUES (${id}, ${person}, (SELECT count(*) FROM call_members WHERE room = ${id}), ${status}, ${timeOfRooms(change)}, ${Number(isVideo(type))})
    ON CONFLICT DO UPDATE SET status = excluded.status, exit_reason = 0, rung = excluded.rung,
      has_video = excluded.has_video, is_talking = 0, is_ready = 0, beats = beats + 1`;
}

/** Also for people who were not invited: they become members. */
export function enter(change: Change, room: CallRoom, person: UserId, withVideo: boolean): void {
  if (isMeeting(room.type) || statusIn(change, room.id, person) === undefined) refuseBeyondLimit(change, room, 1);
  takePlace(change, room, person, Status.kEnterStatus);
  setVideo(change, room, person, withVideo);
  if (person !== room.creator) {
    change.run`UPDATE call_rooms SET answered = coalesce(answered, ${timeOfRooms(change)}) WHERE id = ${room.id}`;
  }
  turnIntoGroupCall(change, room.id);
  tellMembers(change, room.id, 5);
  tellGroup(change, room);
  stopRingingElsewhere(change, room);
}

/**
 * Whoever talks cannot answer anybody else: callers are told that, and meetings ring again when the person is free. Who
 * only waits for an answer goes on being rung, perhaps by the same person.
 */
function stopRingingElsewhere(change: Change, { id }: CallRoom): void {
  const ringing = change.rows<{ room: string; person: UserId }>`
    SELECT room, person FROM call_members WHERE status = ${Status.kWaitStatus} AND exit_reason = 0
      AND person IN (SELECT person FROM call_members WHERE room = ${id} AND status = ${Status.kEnterStatus})`;
  for (const { room, person } of ringing) stopRinging(change, room, person, ExitReason.kBusy);
}

/** Closes the window in which the person was asked. */
export function stopRinging(change: Change, roomId: string, person: UserId, reason: ExitReason): void {
  tell(change, [person], { eventName: "voip/roomInviteTimeOut", eventData: { roomId } });
  leave(change, roomId, person, reason);
}

/**
 * Refuses people beyond the limit. In a meeting only those inside count, because many more may be invited than come.
 */
export function refuseBeyondLimit(organisation: Reader, { id, type }: CallRoom, coming: number): void {
  const members = memberList(organisation, id);
  if (isMeeting(type)) {
    const present = members.filter(({ status }) => status === Status.kEnterStatus);
    if (present.length + coming > MOST_IN_CALL)
      throw new PlainRefusal(i18n.t("会议人数已满，最多支持{a}人同时参加", { a: MOST_IN_CALL }));
  } else if (members.length + coming > MOST_IN_CALL) {
    throw new Refusal(FAILED);
  }
}

/** Turns a call of two people into a group call when a third member is added. It stays one when somebody leaves. */
export function turnIntoGroupCall(change: Change, roomId: string): void {
  const grown = change.row<CallRoom>`
    UPDATE call_rooms SET type = type + 2
    WHERE id = ${roomId} AND type IN (${kSingleVideoType}, ${kSingleVoiceType})
      AND (SELECT count(*) FROM call_members WHERE room = ${roomId}) > 2 RETURNING *`;
  if (grown) writeBeginning(change, grown);
}

/** Somebody leaves the room or stops being rung there. Does nothing if neither is the case. */
export function leave(change: Change, roomId: string, person: UserId, reason: number): void {
  const wasIn = statusIn(change, roomId, person) === Status.kEnterStatus;
  const left = change.row`
    UPDATE call_members SET status = ${Status.kExitStatus}, exit_reason = ${reason}, is_talking = 0, is_ready = 0
    WHERE room = ${roomId} AND person = ${person} AND status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})
    RETURNING person`;
  const room = roomById(change, roomId);
  if (!left || !room) return;
  endPresentation(change, room, person);
  if (isMeeting(room.type)) leaveMeetingTo(change, room, wasIn ? person : undefined);
  if (isOver(change, room)) closeRoom(change, room);
  else tellMembers(change, roomId, 5);
  tellGroup(change, room);
}

/** When the host leaves, the person who has been in the meeting longest becomes the host. */
function leaveMeetingTo(change: Change, { id, creator }: CallRoom, left: UserId | undefined): void {
  const next = memberList(change, id).find(({ status }) => status === Status.kEnterStatus);
  if (next && left === creator) change.run`UPDATE call_rooms SET creator = ${next.userId} WHERE id = ${id}`;
  const meeting = change.row<{ id: number }>`SELECT id FROM meetings WHERE room = ${id}`;
  if (meeting) tellMeeting(change, meeting.id, Math.floor(timeOfRooms(change) / 1000));
}

function isOver(organisation: Reader, { id, type }: CallRoom): boolean {
  if (isMeeting(type)) return false;
  const isSomebodyIn = organisation.row`
    SELECT 1 FROM call_members WHERE room = ${id} AND status = ${Status.kEnterStatus}`;
  const hasSomebodyLeft = organisation.row`
    SELECT 1 FROM call_members WHERE room = ${id} AND status = ${Status.kExitStatus}`;
  return !isSomebodyIn || (isRemote(type) && hasSomebodyLeft !== undefined);
}

export function closeRoom(change: Change, room: CallRoom): void {
  const { id } = room;
  const members = memberList(change, id);
  const peopleWith = (wanted: number) => members.filter(({ status }) => status === wanted).map(({ userId }) => userId);
  tell(change, peopleWith(Status.kWaitStatus), { eventName: "voip/roomClearWithId", eventData: { roomId: id } });
  tell(change, peopleWith(Status.kEnterStatus), memberChange({ roomId: id, eventType: 2, memberList: members }));
  writeEnd(change, room); // last: the message about a missed call closes the caller's window
  change.run`DELETE FROM call_rooms WHERE id = ${id}`;
}

/**
 * Removes somebody whose client has not been heard of. In case it is still running, it is told to close its windows.
 */
export function removeSilent(change: Change, roomId: string, person: UserId): void {
  const members = memberList(change, roomId);
  const isIn = members.some(({ userId, status }) => userId === person && status === Status.kEnterStatus);
  leave(change, roomId, person, isIn ? ExitReason.kQUIT_HANGSUP : ExitReason.kLogout);
  tell(change, [person], memberChange({ roomId, eventType: 2, memberList: members }));
  tell(change, [person], { eventName: "voip/roomClearWithId", eventData: { roomId } });
}

/** Removes somebody from all rooms when they sign in or out, or end the client. */
export function leaveAll(change: Change, person: UserId): void {
  const places = change.rows<{ room: string; status: number }>`
    SELECT room, status FROM call_members
    WHERE person = ${person} AND status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})`;
  for (const { room, status } of places) {
    leave(change, room, person, status === Status.kEnterStatus ? ExitReason.kQUIT_HANGSUP : ExitReason.kLogout);
  }
}

export function tellMembers(change: Change, roomId: string, eventType: MemberChange["eventType"]): void {
  const members = memberList(change, roomId);
  const concerned = members.filter(({ status }) => status !== Status.kExitStatus).map(({ userId }) => userId);
  tell(change, concerned, memberChange({ roomId, eventType, memberList: members }));
}

const memberChange = (data: MemberChange): Push => ({
  eventName: "voip/memberChange",
  eventData: { code: 0, data: JSON.stringify(data) },
});

/** The group's chat shows a line as long as somebody is in the call. */
export function tellGroup(change: Change, room: CallRoom): void {
  if (isOpenToGroup(room)) change.announce("groupCallChanged", { conversation: room.conversation });
}

/** In a call of two, both have their cameras on or neither has: switching one off ends the video for both. */
export function setVideo(change: Change, { id, type }: CallRoom, person: UserId, isOn: boolean): void {
  change.run`UPDATE call_members SET has_video = ${Number(isOn)} WHERE room = ${id} AND person = ${person}`;
  const members = memberList(change, id);
  if (type === kSingleVideoType && !isOn) {
    change.run`UPDATE call_rooms SET type = ${kSingleVoiceType} WHERE id = ${id}`;
    change.run`UPDATE call_members SET has_video = 0 WHERE room = ${id}`;
    const others = members.filter(({ userId, status }) => userId !== person && status === Status.kEnterStatus);
    tell(
      change,
      others.map(({ userId }) => userId),
      { eventName: "voip/transferToAudio", eventData: { isCameraOn: false } },
    );
  } else if (type === kSingleVoiceType && members.every(({ video }) => video)) {
    change.run`UPDATE call_rooms SET type = ${kSingleVideoType} WHERE id = ${id}`;
  }
}

export function setTalking(change: Change, roomId: string, person: UserId, isTalking: boolean): void {
  const changed = change.row`
    UPDATE call_members SET is_talking = ${Number(isTalking)}
    WHERE room = ${roomId} AND person = ${person} AND is_talking <> ${Number(isTalking)} RETURNING person`;
  if (changed) tellMembers(change, roomId, 4);
}
