import { createHash, randomBytes, randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { Notice } from "../../bridge/native.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { LogoutPushCode, PresenceCode } from "../../common/codes/user.ts";
import { i18n } from "../../common/translator.ts";
import { type CallMedia, settleMedia } from "../calls/media.ts";
import { leaveAll } from "../calls/rooms.ts";
import type { Context } from "../context.ts";
import type { Installation } from "../data/installation.ts";
import type { Change } from "../data/organisation.ts";
import type { Push } from "../events.ts";
import { loadInitialData } from "../initialData.ts";
import type { SentCode } from "./codes.ts";
import { endSessions } from "./endSessions.ts";
import { forget, recall, remember } from "./facts.ts";
import { configurationNews } from "./news.ts";
import { endRequest, type PhoneRequest } from "./phone.ts";
import { removePictures } from "./pictures.ts";
import { policy } from "./policies.ts";
import { setPresence, stayPresent } from "./presence.ts";
import type { SignIn } from "./signIn.ts";

/** State of this client while it runs. None of it is stored. */
export interface Session {
  /** Who is signed in here. */
  userId?: UserId;
  /** Fingerprint of the session's token. The organisation's file has it too. */
  fingerprint?: string;
  signIn?: SignIn;
  /** A phone number that was confirmed by a code. */
  phone?: { callingCode: string; mobile: string };
  phoneRequest?: PhoneRequest;
  codes: Map<string, SentCode>;
  /** The last desktop notice, for tests. */
  notice?: Notice;
  /** Undefined while there is no call, meeting or remote help. */
  callMedia?: CallMedia;
  /** Rooms in which this person has hung up, and which they have still to leave. */
  roomsToLeave: Set<string>;
  /** People whose presence pages have asked for, with what pages were told last. Changes are pushed to them. */
  watched: Map<UserId, number>;
  heartbeat?: NodeJS.Timeout;
  /** Sample colleagues answer automatically. Switched off in tests. */
  hasLiveColleagues: boolean;
  /** The members that `listMembers` is returning in parts. */
  listed?: { scope: string; userIds: UserId[] };
  /** For trying out a slow download of the directory: its progress, and the departments that are still missing. */
  directoryPercent: number;
  awaitedDepartments: ReadonlySet<DepartmentId>;
  /** Versions of the organisation's settings that this client has seen last, by subject. */
  seenConfiguration: Map<number, string>;
  /** Whether pages were last told that the drive is switched on. */
  toldDriveState: boolean | undefined;
  /** The list of applications that pages got last. Undefined if they have not asked for it. */
  seenApps?: string;
}

export interface SessionEnd {
  fingerprint: string;
  reason: LogoutPushCode;
}

export function newSession({ hasLiveColleagues = false } = {}): Session {
  return {
    codes: new Map(),
    watched: new Map(),
    roomsToLeave: new Set(),
    hasLiveColleagues,
    seenConfiguration: new Map(),
    toldDriveState: undefined,
    directoryPercent: 100,
    awaitedDepartments: new Set(),
  };
}

export function deviceOf(installation: Installation): string {
  const known = recall(installation, "device");
  if (known) return known;
  const device = randomUUID();
  remember(installation, "device", device);
  return device;
}

/**
 * Opens a session, which the next start of the client continues. It ends the account's session on any other computer.
 */
export function openSession(context: Context, { userId, account, method }: SignIn): void {
  const { installation, organisation, dataDir } = context;
  closeSession(context);
  removePictures(dataDir);
  const token = randomBytes(32).toString("base64url");
  const device = deviceOf(installation);
  const isNewDevice = organisation.commit((change) => {
    endSessions(change, userId, LogoutPushCode.OUT_BY_PC);
    change.run`INSERT INTO sessions (person, token, device) VALUES (${userId}, ${fingerprintOf(token)}, ${device})`;
    const known = change.row`SELECT 1 FROM devices WHERE person = ${userId} AND device = ${device} AND is_known`;
    change.run`
      INSERT INTO devices (person, device, is_known) VALUES (${userId}, ${device}, 1)
      ON CONFLICT DO UPDATE SET is_known = 1, wrong_checks = 0`;
    if (change.row`SELECT 1 FROM people WHERE id = ${userId} AND status = 'invited'`) becomeMember(change, userId);
    return !known;
  });
  remember(installation, "lastSignIn", { account, method, userId });
  remember(installation, "session", { userId, token });
  enter(context, userId, token, isNewDevice);
}

/** People who accept an invitation become members and appear in the directory. */
function becomeMember(change: Change, userId: UserId): void {
  change.run`UPDATE people SET status = 'member', joined = unixepoch() WHERE id = ${userId}`;
  const departments = change.rows<{ id: DepartmentId }>`SELECT department AS id FROM members WHERE person = ${userId}`;
  change.announce("peopleChanged", { userIds: [userId] });
  change.announce("directoryChanged", { departmentIds: departments.map(({ id }) => id) });
}

/** The person who can continue their last session without a password. Undefined if it was ended from another place. */
export function resumable({ installation, organisation }: Context): UserId | undefined {
  const stored = recall(installation, "session");
  if (!stored) return undefined;
  const { userId, token } = stored;
  return organisation.row`SELECT 1 FROM sessions WHERE person = ${userId} AND token = ${fingerprintOf(token)}`
    ? userId
    : undefined;
}

export function resumeSession(context: Context): void {
  const stored = recall(context.installation, "session");
  if (stored) enter(context, stored.userId, stored.token, false);
}

function enter(context: Context, userId: UserId, token: string, isNewDevice: boolean): void {
  const { session, organisation, push } = context;
  session.userId = userId;
  session.fingerprint = fingerprintOf(token);
  session.signIn = undefined;
  session.phone = undefined;
  endRequest(context);
  stayPresent(context);
  configurationNews(context);
  push({ eventName: "profile/finishLogining", eventData: { code: 0, loginUserId: userId } });
  push({ eventName: "config/loginNewDevice", eventData: { loginNewDevice: isNewDevice } });
  push({
    eventName: "profile/autoResumeMobilePushConfigDidChange",
    eventData: { result: policy(organisation, "awayAfter") },
  });
  loadInitialData(context);
}

/**
 * Signs out, also if the organisation cannot be reached, and also a session that this start of the client has not
 * continued.
 */
export function closeSession(context: Context): void {
  const stored = recall(context.installation, "session");
  const { userId = stored?.userId, fingerprint = fingerprintOf(stored?.token ?? "") } = context.session;
  if (userId === undefined) return;
  forgetPerson(context);
  context.organisation.commit((change) => {
    const open = change.row`
      DELETE FROM sessions WHERE person = ${userId} AND token = ${fingerprint} RETURNING person`;
    if (!open) return;
    leaveAll(change, userId);
    setPresence(change, userId, PresenceCode.offline);
  });
}

/**
 * Called when a session was ended from another place. If it was that of this client, its person has to sign in again.
 */
export function hearEnd({ fingerprint, reason }: SessionEnd, context: Context): Push[] {
  const { session } = context;
  if (session.userId === undefined || session.fingerprint !== fingerprint) return [];
  return [endHere(context, session.userId, reason)];
}

/** At the start: tells the person if their session was ended while the client was not running. */
export function tellMissedEnd(context: Context): void {
  const { installation, organisation, push } = context;
  const stored = recall(installation, "session");
  if (!stored || resumable(context)) return;
  const { userId, token } = stored;
  const heard = organisation.row<{ reason: LogoutPushCode }>`
    SELECT event ->> 'reason' AS reason FROM events
    WHERE kind = 'sessionEnded' AND event ->> 'fingerprint' = ${fingerprintOf(token)}`;
  // The event may be deleted by now. And after a restored backup the organisation may know an older session of this
  // client.
  const isElsewhere =
    organisation.row`
      SELECT 1 FROM sessions WHERE person = ${userId} AND device <> ${deviceOf(installation)}` !== undefined;
  const reason = heard?.reason ?? (isElsewhere ? LogoutPushCode.OUT_BY_PC : undefined);
  if (reason !== undefined) push(endHere(context, userId, reason));
}

function endHere(context: Context, userId: UserId, reason: LogoutPushCode): Push {
  const { session } = context;
  forgetPerson(context);
  session.signIn = { userId, account: "", method: "account", isProven: false };
  // Pages have a text for a sign-in on another computer themselves.
  const reasonTip = reason === LogoutPushCode.RESET_PWD ? i18n.t("密码已被修改，请重新登录") : "";
  return { eventName: "profile/logoutOkEnd", eventData: { reason, reasonTip } };
}

/** Removes from this machine what would show whom this person knew. */
function forgetPerson(context: Context): void {
  const { session, installation, dataDir } = context;
  clearInterval(session.heartbeat);
  forget(installation, "session");
  removePictures(dataDir);
  session.userId = undefined;
  session.fingerprint = undefined;
  session.watched.clear();
  session.seenApps = undefined;
  for (const push of settleMedia(context)) context.push(push);
}

function fingerprintOf(token: string): string {
  return createHash("sha256").update(token).digest("base64url");
}
