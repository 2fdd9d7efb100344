import type { UserId } from "../../bridge/ids.ts";
import { GONE } from "../../common/codes/meeting.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, PlainRefusal, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import { type MeetingId, type StoredMeeting, storedMeetings } from "./records.ts";

/** Refused alike whether there is none or somebody has nothing to do with it: nobody learns anything by trying ids. */
export function visibleMeeting(organisation: Reader, person: UserId, given: string): StoredMeeting {
  const meeting = meetingFor(organisation, person, given);
  if (!meeting) throw new Refusal(FAILED);
  return meeting;
}

export function meetingFor(organisation: Reader, person: UserId, given: string): StoredMeeting | undefined {
  const [meeting] = storedMeetings(organisation, [Number(given)]);
  return meeting && maySee(organisation, person, meeting.id) ? meeting : undefined;
}

/** Its members, whoever has followed a link to it, and those of the chats that it was sent to. */
function maySee(organisation: Reader, person: UserId, id: MeetingId): boolean {
  return (
    organisation.row`
      SELECT 1 FROM meeting_people WHERE meeting = ${id} AND person = ${person}
      UNION ALL SELECT 1 FROM meeting_visitors WHERE meeting = ${id} AND person = ${person}
      UNION ALL SELECT 1 FROM meeting_shares JOIN seats USING (room)
        WHERE meeting = ${id} AND seats.person = ${person} AND is_member` !== undefined
  );
}

export function ownMeeting(organisation: Reader, person: UserId, given: string): StoredMeeting {
  const meeting = visibleMeeting(organisation, person, given);
  if (meeting.creator !== person) throw new Refusal(FAILED);
  return meeting;
}

/** Whoever was removed may still read what they were once invited to. */
export function openMeeting(organisation: Reader, person: UserId, given: string): StoredMeeting {
  const meeting = visibleMeeting(organisation, person, given);
  const isShutOut = organisation.row`
    SELECT 1 FROM meeting_people WHERE meeting = ${meeting.id} AND person = ${person} AND flag & ${GONE}`;
  if (isShutOut) throw new PlainRefusal(i18n.t("你已被移出会议"));
  return meeting;
}
