import type { VoipMember } from "../../../bridge/commands/calls.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { ExitReason, VoipRoomMemberStatus } from "../../../common/codes/meeting.ts";
import { kMvCorpId } from "../../../common/codes/user.ts";
import { MOST_IN_CALL } from "../../../common/limits.ts";
import type { CallMember } from "../../components/call/members.ts";
import { userPool } from "../../lib/userPool.ts";
import { type CallState, isKindForTwo } from "./callState.ts";

const { kWaitStatus, kEnterStatus, kExitStatus } = VoipRoomMemberStatus;

/** Compared as texts, because some ids come as numbers. */
export const isSame = (one: string, other: string): boolean => String(one) === String(other);

export const memberOf = (call: Pick<CallState, "plist">, id: UserId | ""): CallMember | undefined =>
  call.plist.find(({ userId }) => isSame(userId, id));

/**
 * The state of an invited person before the engine reports it: the person who calls has joined, all others are being
 * called.
 */
export const invited = (user: UserRecord, myId: UserId): CallMember => ({
  ...user,
  status: isSame(user.userId, myId) ? kEnterStatus : kWaitStatus,
  exitReason: 0,
  isOpenVideo: false,
  video: false,
  mute: true,
  platform: 0,
  isPstn: false,
  isInsyscall: false,
});

/** The signed-in person comes first. Nobody counts as talking yet. */
export function inOrder(members: readonly CallMember[], myId: UserId): CallMember[] {
  const isMe = ({ userId }: CallMember) => isSame(userId, myId);
  const quiet = members.map((member) => ({ ...member, mute: true, video: member.video || member.isOpenVideo }));
  return [...quiet.filter(isMe), ...quiet.filter((member) => !isMe(member))];
}

/**
 * The members that are shown. In a meeting, which may have hundreds of invited people, only those who have joined, and
 * briefly those who leave.
 */
export function listed({ plist, meeting }: Pick<CallState, "plist" | "meeting">): CallMember[] {
  if (!meeting) return plist;
  const present = plist.filter(({ status }) => status === kEnterStatus);
  const passing = plist.filter(({ status, isShowCloseReason }) => status === kWaitStatus || isShowCloseReason);
  return [...present, ...passing.slice(0, Math.max(0, MOST_IN_CALL - present.length))];
}

/** The person uses the consumer messenger. */
export const isOnMessenger = ({ isExternal, corpany, corpanyId }: Partial<UserRecord>): boolean =>
  (isExternal === true && corpany?.corpanyId === kMvCorpId) || corpanyId === kMvCorpId;

/** Notes that there are people outside in the call, which limits some functions. */
export function noteOutsiders(call: CallState): void {
  call.hasMvUser = call.plist.some(isOnMessenger);
  call.hasOutUser = call.plist.some(({ isExternal }) => isExternal);
}

/** Loads the records of these people, because the engine only sends their ids. */
export async function loadPeople(call: CallState, userIds: UserId[]): Promise<void> {
  const people = await userPool.getsByUserIdArr(userIds, { needAvatar: true });
  call.plist = call.plist.map((member) => ({ ...people[member.userId], ...member }));
  noteOutsiders(call);
}

/** Applies who is talking. */
export function takeVoices(call: CallState, pushed: readonly VoipMember[]): void {
  for (const { userId, mute } of pushed) {
    const member = memberOf(call, userId);
    if (member) member.mute = mute;
  }
}

const REASON_SHOWS_MS = 3000;

/** Shows for a moment why somebody has left. The list may be replaced before that ends. */
export function showCloseReason(call: CallState, userId: UserId): void {
  const show = (isShown: boolean) => {
    const member = memberOf(call, userId);
    if (member) member.isShowCloseReason = isShown;
  };
  show(true);
  setTimeout(show, REASON_SHOWS_MS, false);
}

/** The changes in a pushed list of members. */
export interface MemberNews {
  hasOtherEntered: boolean;
  /** All others have left, or have never joined. */
  isAlone: boolean;
  /** Why the last of the others has left. */
  exitReason: number;
  /** People who have just left. */
  left: UserId[];
  /** People of whom only the ids are known. */
  newcomers: UserId[];
}

/** Reasons for leaving that are a decision. After one, a group is not called again. */
const DECIDED: readonly number[] = [
  ExitReason.kREJECT_HANGSUP,
  ExitReason.kQUIT_HANGSUP,
  ExitReason.kAddLOGOUT,
  ExitReason.kBusy,
];

/** Whether all others have left or never joined, and why the last of them did. */
export function othersGone(members: readonly VoipMember[], myId: UserId): Pick<MemberNews, "isAlone" | "exitReason"> {
  const gone = members.filter(({ userId, status }) => !isSame(userId, myId) && status === kExitStatus);
  return { isAlone: gone.length >= members.length - 1, exitReason: gone.at(-1)?.exitReason ?? 0 };
}

/** Applies the engine's list to the members of the call. */
export function takeMembers(call: CallState, pushed: readonly VoipMember[], myId: UserId): MemberNews {
  const news: MemberNews = { hasOtherEntered: false, ...othersGone(pushed, myId), left: [], newcomers: [] };
  for (const member of pushed) {
    const isMe = isSame(member.userId, myId);
    const known = memberOf(call, member.userId);
    if (known) {
      if (known.status !== kExitStatus && member.status === kExitStatus) news.left.push(known.userId);
      Object.assign(known, member);
    } else {
      call.plist.splice(isMe ? 0 : call.plist.length, 0, { ...member });
      news.newcomers.push(member.userId);
    }
    if (isMe) continue;
    if (member.status === kEnterStatus) news.hasOtherEntered = true;
    const hasDecided = member.status === kExitStatus && DECIDED.includes(member.exitReason);
    if (!isKindForTwo(call.meetingType) && hasDecided) call.isMemberStatusChange = true;
  }
  return news;
}
