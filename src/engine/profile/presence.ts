/*
 * Keeps a status and a time of last contact for each person who is present, and tells clients
 * about changes. A change made through setPresence is announced at once, and hearPresence turns it
 * into a push for a client that watches the person. Nobody announces silence, so each beat
 * compares the table with session.watched. That map holds what the client was last told, and
 * whatever pushes a status has to update it.
 */
import type { SettingsCommands } from "../../bridge/commands/profileSettings.ts";
import type { UserId } from "../../bridge/ids.ts";
import { PresenceCode } from "../../common/codes/user.ts";
import { leaveAll } from "../calls/rooms.ts";
import type { Context, Handlers } from "../context.ts";
import { endTyping } from "../conversation/typing.ts";
import type { Change } from "../data/organisation.ts";
import type { Push } from "../events.ts";
import { steadyClock } from "../timekeeping.ts";
import { endApplications } from "./deviceApplications.ts";

/**
 * A row counts for 2.5 × 60 000 = 150 000 ms after its last sign of life, so two beats may fail.
 */
const HEARTBEAT_MS = 60_000;
/** A person counts as offline if their client has been silent for so long: one that was killed cannot sign off. */
const SILENT_AFTER_MS = 2.5 * HEARTBEAT_MS;

export interface PresenceChange {
  userId: UserId;
  status: number;
}

export function stayPresent(context: Context): void {
  const { session, organisation, me } = context;
  organisation.commit((change) => {
    leaveAll(change, me); // left over from a client that was killed
    setPresence(change, me, PresenceCode.online);
  });
  // Signing on again in the same session must not leave two timers running.
  clearInterval(session.heartbeat);
  session.heartbeat = setInterval(() => {
    organisation.commit((change) => {
      // An update, not an insert: the beat keeps the chosen status, and a person who has gone
      // offline has no row and stays offline.
      change.run`UPDATE presences SET seen = ${steadyClock.now()} WHERE person = ${me}`;
      endApplications(change);
    });
    lookAgain(context);
  }, HEARTBEAT_MS);
}

/** A client that was killed announces nothing: whoever watches its person has to notice that it is silent. */
function lookAgain({ session: { watched }, organisation, push }: Context): void {
  const changed = statusesOf(organisation, [...watched.keys()]).filter(
    ({ userId, status }) => watched.get(userId) !== status,
  );
  for (const { userId, status } of changed) watched.set(userId, status);
  if (changed.length > 0) push(statusPush(changed));
}

/** Called when the client ends. The person stays signed in. */
export function leave({ session, organisation }: Context): void {
  clearInterval(session.heartbeat);
  const { userId, fingerprint = "" } = session;
  if (!userId) return;
  organisation.commit((change) => {
    const isOpen = change.row`SELECT 1 FROM sessions WHERE person = ${userId} AND token = ${fingerprint}`;
    if (!isOpen) return;
    leaveAll(change, userId);
    setPresence(change, userId, PresenceCode.offline);
  });
}

export function setPresence(change: Change, userId: UserId, status: number): void {
  // Has to be read before the row changes. A stale row reads as offline, so a return after a crash
  // is announced even if the old row said online.
  const before = statusesOf(change, [userId])[0]?.status ?? PresenceCode.offline;
  if (status === PresenceCode.offline) {
    change.run`DELETE FROM presences WHERE person = ${userId}`;
    endTyping(change, userId);
  } else {
    change.run`INSERT OR REPLACE INTO presences (person, status, seen) VALUES (${userId}, ${status}, ${steadyClock.now()})`;
  }
  if (status !== before) change.announce("presenceChanged", { userId, status });
}

/**
 * Gives a row for each id asked. The age limit stands in the join and not in a WHERE, so people
 * with a stale row or none come out as offline instead of vanishing.
 */
function statusesOf({ rows }: Pick<Change, "rows">, userIds: UserId[]): PresenceChange[] {
  return rows<PresenceChange>`
    SELECT asked.value AS userId, coalesce(presences.status, ${PresenceCode.offline}) AS status
    FROM json_each(${JSON.stringify(userIds)}) AS asked
    LEFT JOIN presences ON presences.person = asked.value AND presences.seen > ${steadyClock.now() - SILENT_AFTER_MS}`;
}

export function hearPresence({ userId, status }: PresenceChange, { session: { watched } }: Context): Push[] {
  if (!watched.has(userId)) return [];
  // Keeps the next beat from reporting the same change again.
  watched.set(userId, status);
  return [statusPush([{ userId, status }])];
}

function statusPush(people: PresenceChange[]): Push {
  const usersStatus = people.map(({ userId, status }) => ({ [userId]: status }));
  return { eventName: "users/onlineStatusChange", eventData: { usersStatus } };
}

export const presence: Handlers<
  Pick<SettingsCommands, "profile/changeOlineStatus" | "conversation/queryUsersOnlineStatus">
> = {
  "profile/changeOlineStatus": ({ status }, { me, organisation }) =>
    organisation.commit((change) => setPresence(change, me, status)),

  "conversation/queryUsersOnlineStatus": ({ userIds }, { me, session, organisation, push }) => {
    const people = statusesOf(organisation, userIds);
    // One's own status is answered but not watched, so later changes to it are not pushed back.
    for (const { userId, status } of people) if (userId !== me) session.watched.set(userId, status);
    if (people.length > 0) push(statusPush(people));
  },
};
