import type { UserId } from "../../bridge/ids.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import type { MeetingId } from "./records.ts";

/** Belongs to every change of a meeting: open pages then read it anew. */
export function tellMeeting(change: Change, id: MeetingId, now: number): void {
  change.run`UPDATE meetings SET updated = ${now} WHERE id = ${id}`;
  const eventData = { meetingIdList: [String(id)] };
  change.announce("pushTo", { userIds: everybodyIn(change, id), push: { eventName: "meeting/update", eventData } });
}

/** All members, including those who were removed: they are told of that too. */
function everybodyIn(organisation: Reader, id: MeetingId): UserId[] {
  const members = organisation.rows<{ person: UserId }>`
    SELECT person FROM meeting_people WHERE meeting = ${id} ORDER BY place`;
  return members.map(({ person }) => person);
}
