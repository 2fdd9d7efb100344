import type { UserId } from "../../bridge/ids.ts";
import type { Appointment } from "../../bridge/meetings.ts";
import {
  GONE,
  MeetingAppoingType,
  type MeetingStatus,
  MeetingType,
  MemberFlag,
  MemberStatus,
} from "../../common/codes/meeting.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { notify, rewriteCards } from "./notices.ts";
import type { MeetingId } from "./records.ts";
import { tellMeeting } from "./telling.ts";

const { AppointMember, AppointDeleted } = MemberFlag;

export function invitedTo(organisation: Reader, id: MeetingId): UserId[] {
  const members = organisation.rows<{ person: UserId }>`
    SELECT person FROM meeting_people WHERE meeting = ${id} AND flag & ${GONE} = 0 ORDER BY place`;
  return members.map(({ person }) => person);
}

export function setStatus(change: Change, id: MeetingId, status: MeetingStatus, now: number): void {
  change.run`UPDATE meetings SET status = ${status} WHERE id = ${id}`;
  rewriteCards(change, id);
  tellMeeting(change, id, now);
}

/** If the meeting begins before its reminder would be due, the invitation itself is enough. */
const isReminded = ({ beginTime, reminderTime }: Pick<Appointment, "beginTime" | "reminderTime">, now: number) =>
  Number(beginTime - reminderTime <= now);

interface NewMeeting extends Omit<Appointment, "reminderType"> {
  type: MeetingType;
  status: MeetingStatus;
}

export function addMeeting(change: Change, creator: UserId, given: NewMeeting, now: number): MeetingId {
  const { id } = change.row<{ id: MeetingId }>`
    INSERT INTO meetings (creator, type, topic, remark, is_video, status, begins, ends, created, updated, reminder,
      is_reminded, is_called, guests, attachments)
    VALUES (${creator}, ${given.type}, ${given.topic}, ${given.remark}, ${Number(given.isVideo)}, ${given.status},
      ${given.beginTime}, ${given.endTime}, ${now}, ${now}, ${given.reminderTime},
      ${isReminded(given, now)}, ${Number(given.type === MeetingType.StartNow)}, ${JSON.stringify(given.mv_idlist)},
      ${JSON.stringify(given.attach_list)})
    RETURNING id`!;
  addPeople(change, id, [creator, ...given.userIds]);
  change.run`
    UPDATE meeting_people SET answer = ${MemberStatus.Accept} WHERE meeting = ${id} AND person = ${creator}`;
  return id;
}

/** Returns those who are newly invited. People who were removed earlier count as new. */
export function addPeople(change: Change, id: MeetingId, people: readonly UserId[]): UserId[] {
  const added = change.rows<{ person: UserId }>`
    INSERT INTO meeting_people (meeting, person, place, flag)
    SELECT ${id}, people.id, (SELECT count(*) FROM meeting_people WHERE meeting = ${id}) + asked.key, ${AppointMember}
      FROM json_each(${JSON.stringify([...new Set(people)])}) AS asked JOIN people ON people.id = asked.value
      WHERE people.status <> 'left'
    ON CONFLICT DO UPDATE SET flag = (flag | ${AppointMember}) & ~${GONE}, answer = ${MemberStatus.Unknow}
      WHERE flag & ${GONE}
    RETURNING person`;
  return added.map(({ person }) => person);
}

/** People who are missing in `given` stay in the table, marked as removed. */
export function changeMeeting(change: Change, id: MeetingId, given: Appointment, now: number): void {
  const before = invitedTo(change, id);
  const { creator } = change.row<{ creator: UserId }>`
    UPDATE meetings SET topic = ${given.topic}, remark = ${given.remark}, is_video = ${Number(given.isVideo)},
      is_called = 0, is_reminded = ${isReminded(given, now)},
      begins = ${given.beginTime}, ends = ${given.endTime}, reminder = ${given.reminderTime},
      guests = ${JSON.stringify(given.mv_idlist)}, attachments = ${JSON.stringify(given.attach_list)}
    WHERE id = ${id} RETURNING creator`!;
  const removed = before.filter((person) => person !== creator && !given.userIds.includes(person));
  change.run`
    UPDATE meeting_people SET flag = flag | ${AppointDeleted}
    WHERE meeting = ${id} AND person IN (SELECT value FROM json_each(${JSON.stringify(removed)}))`;
  const added = addPeople(change, id, given.userIds);
  const others = before.filter((person) => !removed.includes(person));
  notify(change, id, added, MeetingAppoingType.MAShowTypeAdd);
  notify(change, id, removed, MeetingAppoingType.MAShowTypeRemove);
  notify(change, id, others, MeetingAppoingType.MAShowTypeUpdate, creator);
  tellMeeting(change, id, now);
}
