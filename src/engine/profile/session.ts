import { createHash, randomBytes, randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { Notice } from "../../bridge/native.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { LogoutPushCode } from "../../common/codes/user.ts";
import { i18n } from "../../common/translator.ts";
import { type CallMedia, settleMedia } from "../calls/media.ts";
import { leaveAll } from "../calls/rooms.ts";
import type { Context } from "../context.ts";
import type { Installation } from "../data/installation.ts";
import type { Change } from "../data/organisation.ts";
import type { Push } from "../events.ts";
import { loadInitialData } from "../initialData.ts";
import type { SentCode } from "./codes.ts";
import { forget, recall, remember } from "./facts.ts";
import { configurationNews } from "./news.ts";
import { endRequest, type PhoneRequest } from "./phone.ts";
import { removePictures } from "./pictures.ts";
import { policy } from "./policies.ts";
import { Presence, setPresence, stayPresent } from "./presence.ts";
import type { SignIn } from "./signIn.ts";

/** What this client knows until it ends. None of it is stored. */
export interface Session {
  /** Who is signed in here. */
  userId?: UserId;
  /** The open session's fingerprint, as the organisation keeps it. */
  fingerprint?: string;
  signIn?: SignIn;
  /** A number whose owner is here: a code sent to it came back. */
  phone?: { callingCode: string; mobile: string };
  phoneRequest?: PhoneRequest;
  codes: Map<string, SentCode>;
  /** The latest, for tests. */
  notice?: Notice;
  /** Nothing without a call or a session of remote help. */
  callMedia?: CallMedia;
  /** This person has hung up there. */
  roomsToLeave: Set<string>;
  /** People whose presence was asked for. */
  watched: Set<UserId>;
  heartbeat?: NodeJS.Timeout;
  /** Colleagues whom nobody plays answer by themselves. Tests have their quiet. */
  hasLiveColleagues: boolean;
  /** Who is in the departments that a page reads part by part. */
  listed?: { scope: string; userIds: UserId[] };
  /** How much of the directory has arrived, and which departments have not. Only trials hold anything back. */
  directoryPercent: number;
  awaitedDepartments: ReadonlySet<DepartmentId>;
  /** The organisation's configuration as this client saw it last, by its subjects. */
  seenConfiguration: Map<number, string>;
  /** Whether the pages of this client offer the drive, as they were told last. */
  toldDriveState: boolean | undefined;
  /** The workbench as this client knows it. Nothing as long as it has not asked for it. */
  seenApps?: string;
}

export interface SessionEnd {
  fingerprint: string;
  reason: LogoutPushCode;
}

export function newSession({ hasLiveColleagues = false } = {}): Session {
  return {
    codes: new Map(),
    watched: new Set(),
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

/** Signs in for good: the next start can go on with it. An account is signed in on one computer at a time. */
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
    if (change.row`SELECT 1 FROM people WHERE id = ${userId} AND status = 'invited'`) join(change, userId);
    return !known;
  });
  remember(installation, "lastSignIn", { account, method, userId });
  remember(installation, "session", { userId, token });
  enter(context, userId, token, isNewDevice);
}

/** Whoever follows an invitation appears in the directory. */
function join(change: Change, userId: UserId): void {
  change.run`UPDATE people SET status = 'member', joined = unixepoch() WHERE id = ${userId}`;
  const departments = change.rows<{ id: DepartmentId }>`SELECT department AS id FROM members WHERE person = ${userId}`;
  change.announce("peopleChanged", { userIds: [userId] });
  change.announce("directoryChanged", { departmentIds: departments.map(({ id }) => id) });
}

/** Signs an account out wherever it is signed in. */
export function endSessions(change: Change, userId: UserId, reason: LogoutPushCode): void {
  const open = change.row<{ token: string }>`DELETE FROM sessions WHERE person = ${userId} RETURNING token`;
  if (!open) return;
  leaveAll(change, userId);
  // Whoever has just signed in elsewhere is not offline in between.
  if (reason !== LogoutPushCode.OUT_BY_PC) setPresence(change, userId, Presence.offline);
  change.announce("sessionEnded", { fingerprint: open.token, reason });
}

/** Who could sign in without a password, as long as nobody has ended the session from elsewhere. */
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

/** Signs out: first here, whatever the organisation answers. Also whom this client has not gone on with since its start. */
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
    setPresence(change, userId, Presence.offline);
  });
}

/** Somebody ended a session. When it was the one of this client, its person has to sign in again. */
export function hearEnd({ fingerprint, reason }: SessionEnd, context: Context): Push[] {
  const { session } = context;
  if (session.userId === undefined || session.fingerprint !== fingerprint) return [];
  return [endHere(context, session.userId, reason)];
}

/** Somebody ended the session while this client was not running: whose it was learns of it at the next start. */
export function tellMissedEnd(context: Context): void {
  const { installation, organisation, push } = context;
  const stored = recall(installation, "session");
  if (!stored || resumable(context)) return;
  const { userId, token } = stored;
  const heard = organisation.row<{ reason: LogoutPushCode }>`
    SELECT event ->> 'reason' AS reason FROM events
    WHERE kind = 'sessionEnded' AND event ->> 'fingerprint' = ${fingerprintOf(token)}`;
  // Events are kept for a day only. An organisation that was put back from a copy may know an older session of this client.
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
  // Without a text the client speaks of another computer.
  const reasonTip = reason === LogoutPushCode.RESET_PWD ? i18n.t("密码已被修改，请重新登录") : "";
  return { eventName: "profile/logoutOkEnd", eventData: { reason, reasonTip } };
}

/** Leaves nothing on this machine that shows whom this person knew. */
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
