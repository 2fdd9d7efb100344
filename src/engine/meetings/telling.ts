import type { Change } from "../data/organisation.ts";
import type { MeetingId } from "./records.ts";
import { everybodyWhoMaySee } from "./rights.ts";

/** Belongs to every change of a meeting: open pages then read it anew. */
export function tellMeeting(change: Change, id: MeetingId, now: number): void {
  change.run`UPDATE meetings SET updated = ${now} WHERE id = ${id}`;
  const eventData = { meetingIdList: [String(id)] };
  change.announce("pushTo", {
    userIds: everybodyWhoMaySee(change, id),
    push: { eventName: "meeting/update", eventData },
  });
}
