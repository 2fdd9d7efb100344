import type { UserId } from "../../bridge/ids.ts";
import { GONE } from "../../common/codes/meeting.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, PlainRefusal, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import { type MeetingId, type StoredMeeting, storedMeetings } from "./records.ts";

/**
 * Fails in the same way for unknown meetings and for those that somebody may not see, so that nobody can find out ids
 * by trying.
 */
export function visibleMeeting(organisation: Reader, person: UserId, given: string): StoredMeeting {
  const meeting = meetingFor(organisation, person, given);
  if (!meeting) throw new Refusal(FAILED);
  return meeting;
}

export function meetingFor(organisation: Reader, person: UserId, given: string): StoredMeeting | undefined {
  const [meeting] = storedMeetings(organisation, [Number(given)]);
  return meeting && maySee(organisation, person, meeting.id) ? meeting : undefined;
}

/** Members, people who have opened a link to the meeting, and members of chats to which it was sent. */
function maySee(organisation: Reader, person: UserId, id: MeetingId): boolean {
  return (
    organisation.row`
      SELECT 1 FROM meeting_people WHERE meeting = ${id} AND person = ${person}
      UNION ALL SELECT 1 FROM meeting_visitors WHERE meeting = ${id} AND person = ${person}
      UNION ALL SELECT 1 FROM meeting_shares JOIN seats USING (room)
        WHERE meeting = ${id} AND seats.person = ${person} AND is_member` !== undefined
  );
}

/** The same people, who are told when it changes. Those who were removed are among them: they are told of that too. */
export function everybodyWhoMaySee(organisation: Reader, id: MeetingId): UserId[] {
  const people = organisation.rows<{ person: UserId }>`
    SELECT person FROM meeting_people WHERE meeting = ${id}
    UNION SELECT person FROM meeting_visitors WHERE meeting = ${id}
    UNION SELECT seats.person FROM meeting_shares JOIN seats USING (room) WHERE meeting = ${id} AND is_member`;
  return people.map(({ person }) => person);
}

export function ownMeeting(organisation: Reader, person: UserId, given: string): StoredMeeting {
  const meeting = visibleMeeting(organisation, person, given);
  if (meeting.creator !== person) throw new Refusal(FAILED);
  return meeting;
}

/** For changes: people who were removed from a meeting can still see it, but no longer open it. */
export function openMeeting(organisation: Reader, person: UserId, given: string): StoredMeeting {
  const meeting = visibleMeeting(organisation, person, given);
  const isShutOut = organisation.row`
    SELECT 1 FROM meeting_people WHERE meeting = ${meeting.id} AND person = ${person} AND flag & ${GONE}`;
  if (isShutOut) throw new PlainRefusal(i18n.t("你已被移出会议"));
  return meeting;
}
