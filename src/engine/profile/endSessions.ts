import type { UserId } from "../../bridge/ids.ts";
import { LogoutPushCode, PresenceCode } from "../../common/codes/user.ts";
import { leaveAll } from "../calls/rooms.ts";
import type { Change } from "../data/organisation.ts";
import { setPresence } from "./presence.ts";

/** Ends the session of an account, on whichever computer it is. */
export function endSessions(change: Change, userId: UserId, reason: LogoutPushCode): void {
  const open = change.row<{ token: string }>`DELETE FROM sessions WHERE person = ${userId} RETURNING token`;
  if (!open) return;
  leaveAll(change, userId);
  // If the person has signed in on another computer, they stay online.
  if (reason !== LogoutPushCode.OUT_BY_PC) setPresence(change, userId, PresenceCode.offline);
  change.announce("sessionEnded", { fingerprint: open.token, reason });
}
