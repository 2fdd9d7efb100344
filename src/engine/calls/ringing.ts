import type { UserId } from "../../bridge/ids.ts";
import { CloudService } from "../../common/codes/authorisation.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { ExitReason, MEETING_RINGS_FOR_MS, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { personalValue } from "../profile/personal.ts";
import { timeOfRooms } from "../timekeeping.ts";
import { writeBeginning } from "./chatLines.ts";
import { type CallRoom, isMeeting, isRemote, memberList, roomWith, tell } from "./records.ts";
import { addRoom, leave, type NewRoom, stopRinging, takePlace, tellGroup } from "./rooms.ts";

const { kConference, kConferenceVideo } = VoipRoomType;
const RINGS_FOR_MS = 60_000;
/** The window of the caller needs this long to open before it can hear that somebody cannot be reached. */
const TOLD_AFTER_MS = 1000;

/** Opens a room for a call. Its creator is in it at once, and the others are rung. */
export function openRoom(change: Change, given: NewRoom, others: readonly UserId[]): string {
  const room = addRoom(change, given);
  takePlace(change, room, room.creator, Status.kEnterStatus);
  ring(change, room, room.creator, others);
  writeBeginning(change, room);
  tellGroup(change, room);
  return room.id;
}

/**
 * Rings these people, also those who have left the room before. Those who cannot be reached get a reason, which
 * `endUnansweredCalls` tells a moment later.
 */
export function ring(change: Change, room: CallRoom, inviter: UserId, people: readonly UserId[]): void {
  const reached: UserId[] = [];
  const here = memberList(change, room.id).filter(({ status }) => status !== Status.kExitStatus);
  for (const person of new Set(people)) {
    if (here.some(({ userId }) => userId === person)) continue;
    const reason = reasonNotToRing(change, person, room.type);
    if (reason === ExitReason.kLogout) offerService(change, room, inviter, person);
    takePlace(change, room, person, Status.kWaitStatus);
    if (!reason) reached.push(person);
    else change.run`UPDATE call_members SET exit_reason = ${reason} WHERE room = ${room.id} AND person = ${person}`;
  }
  const invitation = { invitorId: inviter, roomId: room.id, conversationId: room.conversation };
  tell(change, reached, { eventName: "voip/invite", eventData: { code: 0, data: JSON.stringify(invitation) } });
}

/** Why somebody cannot be rung, or `kNone`. A call and meetings may ring at the same time, but not two calls. */
function reasonNotToRing(organisation: Reader, person: UserId, type: VoipRoomType): number {
  const isReachable = organisation.row`
    SELECT 1 FROM people JOIN sessions ON sessions.person = people.id JOIN presences ON presences.person = people.id
    WHERE people.id = ${person} AND cloud_id <> '0'`;
  if (!isReachable) return ExitReason.kLogout;
  if (roomWith(organisation, person) || (!isMeeting(type) && isRungByCall(organisation, person))) {
    return ExitReason.kBusy;
  }
  const mayAsk = !isRemote(type) || personalValue({ organisation, me: person }, "allowsRemoteAssistance");
  return mayAsk ? ExitReason.kNone : ExitReason.kNotSupportRemoteAssist;
}

function isRungByCall(organisation: Reader, person: UserId): boolean {
  const ringing = organisation.row`
    SELECT 1 FROM call_members JOIN call_rooms ON id = room
    WHERE person = ${person} AND status = ${Status.kWaitStatus} AND exit_reason = 0
      AND type NOT IN (${kConference}, ${kConferenceVideo})`;
  return ringing !== undefined;
}

/** People who have not allowed calls yet cannot be rung: they get an invitation to allow them. */
function offerService(change: Change, { type }: CallRoom, sender: UserId, invited: UserId): void {
  const isAllowed = change.row`SELECT 1 FROM people WHERE id = ${invited} AND cloud_id <> '0'`;
  if (isAllowed || isMeeting(type)) return;
  const service = isRemote(type) ? CloudService.remoteAssistance : CloudService.call;
  change.announce("invited", { invited, sender, service });
}

/** Ends ringing that has taken too long or cannot succeed. */
export function endUnansweredCalls(change: Change): void {
  const now = timeOfRooms(change);
  // Somebody was rung while the clock was ahead: without this they would be busy until it has caught up.
  change.run`
    UPDATE call_members SET rung = ${now} WHERE status = ${Status.kWaitStatus} AND rung > ${now + RINGS_FOR_MS}`;
  const unanswered = change.rows<{ room: string; person: UserId; exitReason: number }>`
    SELECT room, person, exit_reason AS exitReason FROM call_members JOIN call_rooms ON id = room
    WHERE status = ${Status.kWaitStatus} AND (exit_reason <> 0 AND rung <= ${now - TOLD_AFTER_MS}
      OR rung <= ${now} - iif(type IN (${kConference}, ${kConferenceVideo}), ${MEETING_RINGS_FOR_MS}, ${RINGS_FOR_MS}))`;
  for (const { room: roomId, person, exitReason } of unanswered) {
    if (exitReason) leave(change, roomId, person, exitReason);
    else stopRinging(change, roomId, person, ExitReason.kREJECT_WAITE_TIMEOUT_SVR);
  }
}

/** Soon tells the caller who cannot be reached, instead of waiting for the next regular check. */
export function endUnansweredCallsSoon({ organisation, session }: Context): void {
  setTimeout(() => session.userId && organisation.commit(endUnansweredCalls), TOLD_AFTER_MS);
}
