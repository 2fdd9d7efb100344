import type { UserId } from "../../bridge/ids.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { isMeeting, isRemote, roomById, roomWith, statusIn, tell } from "./records.ts";
import { ring } from "./ringing.ts";
import { addRoom, closeRoom, enter, tellMembers } from "./rooms.ts";

const { kConference, kConferenceVideo } = VoipRoomType;
/** Reasons of those who were rung and did not answer, or could not be rung. */
const UNANSWERED = [ExitReason.kREJECT_WAITE_TIMEOUT_SVR, ExitReason.kLogout];

interface NewMeetingRoom {
  creator: UserId;
  isVideo: boolean;
  topic: string;
}

/** Opens a room with nobody in it. Also the person who has booked the meeting is rung. */
export function openMeetingRoom(change: Change, { creator, isVideo, topic }: NewMeetingRoom): string {
  const type = isVideo ? kConferenceVideo : kConference;
  return addRoom(change, { type, name: topic, conversation: "" as never, creator }).id;
}

/**
 * Returns the people who are found in another call for the first time. They do not hear the ring, and stand in
 * `noLongerBusy` once that call is over.
 */
export function ringForMeeting(change: Change, roomId: string, people: readonly UserId[]): UserId[] {
  const room = roomById(change, roomId);
  if (!room) return [];
  const known = leftBecause(change, roomId, ExitReason.kBusy);
  ring(change, room, room.creator, people);
  tellMembers(change, room.id, 1);
  return leftBecause(change, roomId, ExitReason.kBusy).filter((person) => !known.includes(person));
}

export const noLongerBusy = (organisation: Reader, roomId: string): UserId[] =>
  leftBecause(organisation, roomId, ExitReason.kBusy).filter((person) => !roomWith(organisation, person));

export const whoDeclined = (organisation: Reader, roomId: string): UserId[] =>
  leftBecause(organisation, roomId, ExitReason.kREJECT_HANGSUP);

function leftBecause(organisation: Reader, roomId: string, reason: ExitReason): UserId[] {
  const gone = organisation.rows<{ person: UserId }>`
    SELECT person FROM call_members WHERE room = ${roomId} AND exit_reason = ${reason} ORDER BY place`;
  return gone.map(({ person }) => person);
}

export function enterMeetingRoom(change: Change, roomId: string, person: UserId, withVideo: boolean): void {
  const room = roomById(change, roomId);
  if (!room) return;
  // Closes the notice of the ringing meeting, for people who have entered it by another way.
  if (statusIn(change, roomId, person) === Status.kWaitStatus) {
    tell(change, [person], { eventName: "voip/roomHasHandle", eventData: { roomId } });
  }
  enter(change, room, person, withVideo);
}

export function closeMeetingRoom(change: Change, roomId: string): void {
  const room = roomById(change, roomId);
  if (room) closeRoom(change, room);
}

export function peopleInRoom(organisation: Reader, roomId: string): UserId[] {
  const people = organisation.rows<{ person: UserId }>`
    SELECT person FROM call_members WHERE room = ${roomId} AND status = ${Status.kEnterStatus} ORDER BY place`;
  return people.map(({ person }) => person);
}

/** The room in which somebody is, if it is that of a meeting. */
export function meetingRoomOf(organisation: Reader, person: UserId): string | undefined {
  const room = roomWith(organisation, person);
  return room && isMeeting(room.type) ? room.id : undefined;
}

/** Why somebody cannot enter a meeting now, as a text for them. Empty when they can. */
export function busyText(organisation: Reader, person: UserId): string {
  const room = roomWith(organisation, person);
  if (!room) return "";
  if (isMeeting(room.type)) return i18n.t("当前正在会议中");
  return isRemote(room.type) ? i18n.t("正在远程协助中") : i18n.t("当前正在通话中");
}

/**
 * Returns the people who did not answer and removes them from the room, so that each is told of the missed meeting
 * once.
 */
export function removeUnanswered(change: Change, roomId: string): UserId[] {
  const unanswered = change.rows<{ person: UserId }>`
    DELETE FROM call_members WHERE room = ${roomId} AND status = ${Status.kExitStatus}
      AND exit_reason IN (SELECT value FROM json_each(${JSON.stringify(UNANSWERED)})) RETURNING person`;
  return unanswered.map(({ person }) => person);
}

export function passHost(change: Change, roomId: string, from: UserId, to: UserId): void {
  change.run`UPDATE call_rooms SET creator = ${to} WHERE id = ${roomId} AND creator = ${from}`;
}
