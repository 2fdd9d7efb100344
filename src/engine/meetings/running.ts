import type { UserId } from "../../bridge/ids.ts";
import {
  MeetingAppoingType,
  MeetingStatus,
  MeetingType,
  MemberFlag,
  MemberStatus,
} from "../../common/codes/meeting.ts";
import { FAILED, PlainRefusal, Refusal } from "../answers.ts";
import {
  busyText,
  closeMeetingRoom,
  enterMeetingRoom,
  noLongerBusy,
  openMeetingRoom,
  peopleInRoom,
  removeUnanswered,
  ringForMeeting,
  whoDeclined,
} from "../calls/meetingRooms.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { steadyClock, type TimedWork, timeOfRooms } from "../timekeeping.ts";
import { invitedTo, setStatus } from "./changes.ts";
import { notify } from "./notices.ts";
import { type MeetingId, storedMeetings } from "./records.ts";
import { openMeeting } from "./rights.ts";
import { tellMeeting } from "./telling.ts";

const { Waiting, InProgress, Finished, Timeout, ReadyToProgress } = MeetingStatus;
/** A meeting that was started at once is empty until its creator's window has opened. */
const EMPTY_AT_FIRST_S = 60;
/** A meeting that lies so far ahead cannot have begun. */
const NOTICED_S = 60;

export const secondsNow = (organisation: Reader) => Math.floor(timeOfRooms(organisation) / 1000);

/** Opens the meeting's room if necessary, and rings these people. Who is in another call gets a message instead. */
export function ringPeople(change: Change, id: MeetingId, people: readonly UserId[]): void {
  const [meeting] = storedMeetings(change, [id]);
  const busy = ringForMeeting(change, roomOf(change, meeting!), people);
  notify(change, id, busy, MeetingAppoingType.MAShowTypeNotify);
}

type Meeting = ReturnType<typeof storedMeetings>[number];

function roomOf(change: Change, { id, room, creator, isVideo, topic }: Meeting): string {
  if (room !== "") return room;
  const opened = openMeetingRoom(change, { creator, isVideo: isVideo === 1, topic });
  change.run`UPDATE meetings SET room = ${opened} WHERE id = ${id}`;
  return opened;
}

export function closeRoomOf(change: Change, id: MeetingId): void {
  const [meeting] = storedMeetings(change, [id]);
  if (!meeting?.room) return;
  change.run`UPDATE meetings SET room = '' WHERE id = ${id}`;
  closeMeetingRoom(change, meeting.room);
}

/** Since when the clock had gone steadily when `takeBack` last looked. */
let checkedSince: number | undefined;

/** Regular work: begins meetings whose time has come, sends reminders, and ends those that are over or were missed. */
export const advanceMeetings: TimedWork = ({ organisation }, ms) => {
  const now = Math.floor(ms / 1000);
  const steadySince = steadyClock.steadySince();
  if (steadySince !== checkedSince) {
    // Another client may have reminded people while this one waited for its turn to write, so `now` may be too old.
    if (steadySince !== undefined) organisation.commit((change) => takeBack(change, secondsNow(change)));
    checkedSince = steadySince;
  }
  const due = steadySince === undefined ? 0 : now;
  const found = organisation.row<{ isDue: 1 }>`
    SELECT 1 AS isDue FROM meetings WHERE status IN (${Waiting}, ${InProgress}, ${ReadyToProgress}) AND (
      room <> '' OR status <> ${InProgress} AND ends <= ${due} OR NOT is_called AND begins <= ${due}
      OR reminder > 0 AND NOT is_reminded AND begins - reminder <= ${due}) LIMIT 1`;
  if (found) organisation.commit((change) => move(change, now, due));
};

/**
 * A clock that was wrong for long has let meetings begin and end that are still to come. They wait again, and their
 * people are reminded and called when it is time.
 */
function takeBack(change: Change, now: number): void {
  const later = now + NOTICED_S;
  const early = change.rows<{ id: MeetingId; status: MeetingStatus; begins: number; room: string }>`
    SELECT id, status, begins, room FROM meetings WHERE type = ${MeetingType.StartFuture}
      AND (status = ${Timeout} AND ends > ${later}
        OR status IN (${Waiting}, ${InProgress}, ${ReadyToProgress}) AND (is_called OR is_reminded) AND begins > ${later})`;
  for (const { id, status, begins, room } of early) {
    const isToCome = begins > later;
    change.run`
      UPDATE meetings SET is_called = ${Number(!isToCome)}, is_reminded = begins - reminder <= ${now} WHERE id = ${id}`;
    if (status === Waiting || status === InProgress) continue;
    if (isToCome && peopleInRoom(change, room).length === 0) closeRoomOf(change, id);
    setStatus(change, id, isToCome ? Waiting : ReadyToProgress, now);
  }
}

/** `due` is 0 while the clock is in doubt: then only people who come and go change anything. */
function move(change: Change, now: number, due: number): void {
  const unused = change.rows<{ id: MeetingId; room: string }>`
    SELECT id, room FROM meetings WHERE status IN (${Waiting}, ${ReadyToProgress}) AND ends <= ${due}`;
  // Who came before its beginning may still be there.
  for (const { id } of unused.filter(({ room }) => peopleInRoom(change, room).length === 0))
    end(change, id, visitorsOf(change, id).length > 0 ? Finished : Timeout, now);

  // If somebody is there already, all others are rung all the same.
  const beginning = change.rows<{ id: MeetingId; status: number }>`
    UPDATE meetings SET is_called = 1, is_reminded = 1
    WHERE status IN (${Waiting}, ${InProgress}) AND NOT is_called AND begins <= ${due} RETURNING id, status`;
  for (const { id, status } of beginning) {
    ringPeople(change, id, wantedIn(change, id));
    if (status === Waiting) setStatus(change, id, ReadyToProgress, now);
  }

  const near = change.rows<{ id: MeetingId; room: string }>`
    UPDATE meetings SET is_reminded = 1
    WHERE status IN (${Waiting}, ${InProgress}) AND reminder > 0 AND NOT is_reminded AND begins - reminder <= ${due}
    RETURNING id, room`;
  for (const { id, room } of near) {
    const here = peopleInRoom(change, room);
    const absent = wantedIn(change, id).filter((person) => !here.includes(person));
    notify(change, id, absent, MeetingAppoingType.MAShowTypeNotify);
  }

  const open = change.rows<OpenMeeting>`
    SELECT id, type, creator, room, status, begins, ends, has_begun AS hasBegun FROM meetings
    WHERE room <> '' AND status IN (${Waiting}, ${InProgress}, ${ReadyToProgress})`;
  for (const meeting of open) {
    // Where nobody is yet, nobody has missed anything.
    const unanswered = removeUnanswered(change, meeting.room);
    if (meeting.status === InProgress) notify(change, meeting.id, unanswered, MeetingAppoingType.MAShowTypeMissCall);
    const isEmpty = peopleInRoom(change, meeting.room).length === 0;
    if (meeting.status === InProgress && isEmpty) leaveEmpty(change, meeting, now);
    if (meeting.status === ReadyToProgress && !isEmpty) begin(change, meeting, now);
    const freed = noLongerBusy(change, meeting.room);
    if (freed.length > 0) ringPeople(change, meeting.id, freed);
  }
}

type OpenMeeting = Pick<Meeting, "id" | "type" | "creator" | "room" | "status" | "begins" | "ends" | "hasBegun">;

/** If its time has come, all who are missing are rung once more: when they were first rung, nobody may have been there. */
function begin(change: Change, { id, room, status }: Pick<Meeting, "id" | "room" | "status">, now: number): void {
  change.run`UPDATE meetings SET has_begun = ${now} WHERE id = ${id}`;
  setStatus(change, id, InProgress, now);
  if (status !== ReadyToProgress) return;
  const declined = whoDeclined(change, room);
  const missing = wantedIn(change, id).filter((person) => !declined.includes(person));
  ringPeople(change, id, missing);
}

/**
 * Called when the last person has left. A booked meeting goes on waiting before its beginning, and until its end as
 * long as its creator has not met anybody in it. All others are over.
 */
function leaveEmpty(change: Change, { id, type, creator, begins, ends, hasBegun }: OpenMeeting, now: number): void {
  const visitors = visitorsOf(change, id);
  if (visitors.length === 0 && now < hasBegun + EMPTY_AT_FIRST_S) return;
  const haveMet = visitors.length > 1;
  const isAhead = now < begins || (now < ends && !(haveMet && visitors.includes(creator)));
  if (type === MeetingType.StartFuture && isAhead) {
    if (!haveMet || now < begins) change.run`UPDATE meeting_people SET took_part = 0 WHERE meeting = ${id}`;
    waitAgain(change, id, now < begins, now);
  } else {
    end(change, id, Finished, now);
  }
}

function visitorsOf(organisation: Reader, id: MeetingId): UserId[] {
  const visitors = organisation.rows<{ person: UserId }>`
    SELECT person FROM meeting_people WHERE meeting = ${id} AND took_part`;
  return visitors.map(({ person }) => person);
}

/** Sets the meeting back to "waiting". People who are still being rung can enter it. */
function waitAgain(change: Change, id: MeetingId, isToCome: boolean, now: number): void {
  change.run`UPDATE meetings SET has_begun = 0 WHERE id = ${id}`;
  if (isToCome) closeRoomOf(change, id);
  setStatus(change, id, isToCome ? Waiting : ReadyToProgress, now);
}

function end(change: Change, id: MeetingId, status: typeof Timeout | typeof Finished, now: number): void {
  closeRoomOf(change, id);
  if (status === Finished) change.run`UPDATE meetings SET has_ended = ${now} WHERE id = ${id}`;
  setStatus(change, id, status, now);
}

function wantedIn(organisation: Reader, id: MeetingId): UserId[] {
  const refused = organisation.rows<{ person: UserId }>`
    SELECT person FROM meeting_people WHERE meeting = ${id} AND answer = ${MemberStatus.Refuse}`;
  return invitedTo(organisation, id).filter((person) => !refused.some((one) => one.person === person));
}

/**
 * People who come by a link become members. The meeting begins with the first one who enters it once its time has come,
 * or earlier with its creator.
 */
export function enterMeeting({ organisation, me }: Context, given: string, withVideo: boolean): MeetingId {
  return organisation.commit((change) => {
    const now = secondsNow(change);
    const meeting = openMeeting(change, me, given);
    const { id, status, creator } = meeting;
    const hindrance = busyText(change, me);
    if (hindrance) throw new PlainRefusal(hindrance);
    if (status !== Waiting && status !== InProgress && status !== ReadyToProgress) throw new Refusal(FAILED);
    enterMeetingRoom(change, roomOf(change, meeting), me, withVideo);
    change.run`
      INSERT INTO meeting_people (meeting, person, place, flag, took_part)
      VALUES (${id}, ${me}, (SELECT count(*) FROM meeting_people WHERE meeting = ${id}), ${MemberFlag.VoipEnterMember}, 1)
      ON CONFLICT DO UPDATE SET flag = flag | ${MemberFlag.VoipEnterMember}, took_part = 1`;
    if (status === ReadyToProgress || (status === Waiting && me === creator)) begin(change, meeting, now);
    else tellMeeting(change, id, now);
    return id;
  });
}
