/*
 * Leads people into meetings and joins meetings with the records of their people. Starting and
 * entering both run inside `once`, check for a running talk and for permission, and end in
 * `launchMeetingApp`; the caller gets an outcome whose code is 0 on success. For display,
 * `usersOf` reads the people and `mergeMembers` joins them without any request, so a list can read
 * the people of many meetings together and then merge each one.
 */
import type { UserId } from "../../../bridge/ids.ts";
import type { Meeting, MeetingMemberInfo } from "../../../bridge/meetings.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { GONE, MeetingStatus } from "../../../common/codes/meeting.ts";
import { FAILED } from "../../../common/codes/serverError.ts";
import { ask, toast } from "../../lib/appHelper.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime as request } from "../../lib/requestInTime.ts";
import { checkMeetingStatus, showTalkWindow } from "../../lib/runningTalk.ts";
import { t } from "../../lib/translator.ts";
import type { UsersById } from "../../lib/userPool.ts";
import { useUser } from "../modules/User.ts";
import { type EnterOptions, EnterType, launchRecordOf } from "./launchRecord.ts";

/**
 * Only the id and the name are certain: a guest from `mvIdList` has no member fields, and a member
 * without a user record has nothing but those.
 */
export type Participant = Partial<UserRecord> & Pick<UserRecord, "userId" | "name"> & Partial<MeetingMemberInfo>;

/** A meeting with the records of its people. */
export interface MergedMeeting extends Omit<Meeting, "members"> {
  /**
   * Everybody in the meeting, including the creator and those who were removed.
   */
  members: (Participant & MeetingMemberInfo)[];
  /** The people that views list: without the creator and those who were removed. */
  membersWithMv: Participant[];
}

/** The fields that are needed of a meeting: cards in chats have no more. */
type Gathering = Pick<Meeting, "mvIdList" | "creator"> & { members: Pick<MeetingMemberInfo, "userId" | "name">[] };
type Merged<Given extends Gathering> = Given & Pick<MergedMeeting, "membersWithMv">;

interface Outcome {
  code: number;
}
const REFUSED: Outcome = { code: FAILED };

/**
 * The start or entry that is running. Every button that leads into a meeting comes here, and a second click means the
 * same.
 */
let entering: Promise<Outcome> | undefined;

/**
 * A call during a running one gets that one's promise, and its own `enter` is never called.
 * `finally` also clears the variable after an error; otherwise every later click would get the
 * same failed promise.
 */
function once(enter: () => Promise<Outcome>): Promise<Outcome> {
  entering ??= enter().finally(() => {
    entering = undefined;
  });
  return entering;
}

/** Starts a new meeting with these people, or a finished one again. */
export function startImmediately(
  isVideo: boolean,
  userIds: UserId[],
  mvIds: UserId[] = [],
  meetingId = "",
): Promise<Outcome> {
  return once(async () => {
    // While another talk is running, the permission is not asked for.
    if ((await isBusy()) || !(await mayMeet(meetingId))) return REFUSED;
    const created = await request("meeting/startImmediately", { isVideo, userIds, mv_idlist: mvIds });
    if (created.code === 0) {
      // True leaves the choice to the created meeting, because `launchRecordOf` opens video only
      // if both agree.
      return launchMeetingApp(created.data, { enter_type: EnterType.createNew, isOpenVideo: true });
    }
    await ask({ type: "warning", message: reasonOf(created, t("创建会议失败")), buttons: [t("确定")] });
    return REFUSED;
  });
}

export function enterMeeting(meetingId: string, options: EnterOptions): Promise<Outcome> {
  return once(async () => {
    if (await isBusy()) return REFUSED;
    const meeting = await getMeetingDetail(meetingId);
    if (!meeting) return refuse(t("更新会议详情失败"));
    const { Finished, Timeout, Quit } = MeetingStatus;
    // The detail has just been read, so a meeting that ended after the caller's view was drawn is
    // refused here, before the permission check.
    if (([Finished, Timeout, Quit] as number[]).includes(meeting.meetingStatus)) return refuse(t("会议已结束"));
    return (await mayMeet(meetingId)) ? launchMeetingApp(meeting, options) : REFUSED;
  });
}

function refuse(why: string): Outcome {
  toast(why);
  return REFUSED;
}

async function launchMeetingApp(meeting: Meeting, options: EnterOptions): Promise<Outcome> {
  const launched = await request("meeting/kelvo_startupmeetingapp", launchRecordOf(meeting, options));
  return launched.code === 0 ? launched : refuse(reasonOf(launched));
}

/**
 * A failed check counts as not busy and so does not keep anybody out. A message with code 0 means
 * that a talk is running; its window is then shown.
 */
async function isBusy(): Promise<boolean> {
  const { code, message } = await checkMeetingStatus();
  if (code !== 0 || !message) return false;
  toast(message);
  showTalkWindow();
  return true;
}

/** Whether this person may enter, or begin a meeting when no id is given. Says why not. */
export function mayMeet(meetingId = ""): Promise<boolean> {
  // Turns the callback into a promise. It stays pending until `checkPermission` calls back, and
  // any code but 0 gives false.
  const { promise, resolve } = Promise.withResolvers<boolean>();
  $permission.checkPermission({ action: $permission.ACTION.meeting, meetingId }, ({ code }) => resolve(code === 0));
  return promise;
}

export async function getMeetingDetail(
  meetingId: string,
  options: { preHandleMembers: true },
): Promise<MergedMeeting | null>;
export async function getMeetingDetail(meetingId: string): Promise<Meeting | null>;
export async function getMeetingDetail(meetingId: string, options?: { preHandleMembers: true }) {
  const { code, data } = await request("meeting/detail", { meeting_id: meetingId });
  // Null stands both for a failed request and for an answer without a meeting id.
  if (code !== 0 || !data.meetingId) return null;
  return options?.preHandleMembers ? preHandleMembers(data) : data;
}

export async function preHandleMembers<Given extends Gathering>(meeting: Given): Promise<Merged<Given>> {
  return mergeMembers(meeting, await usersOf([meeting]));
}

/** The people of all these meetings, read together. Empty when that fails: the meetings themselves have names too. */
export async function usersOf(meetings: readonly Gathering[]): Promise<UsersById> {
  // The set asks once for somebody who is in several meetings, or both a member and in `mvIdList`.
  const userIds = new Set(
    meetings.flatMap(({ members, mvIdList }) => [...members.map(({ userId }) => userId), ...mvIdList]),
  );
  if (userIds.size === 0) return {};
  return useUser()
    .getUsers({ userIds: [...userIds], needRefreshSelf: false })
    .catch(() => ({}));
}

export function mergeMembers<Given extends Gathering>(meeting: Given, users: UsersById): Merged<Given> {
  const members = meeting.members.map((member): Participant => {
    const user = users[member.userId];
    // The meeting's fields overwrite those of the user record, except the name and `unitName`. An
    // empty name in the record falls back to the meeting's.
    return user ? { ...user, ...member, unitName: user.unitName ?? "", name: user.name || member.name } : member;
  });
  // `memberFlag` is a set of bits, so it is masked and not compared. A missing flag counts as not
  // removed.
  const isListed = ({ userId, memberFlag = 0 }: Participant) => !(memberFlag & GONE) && userId !== meeting.creator;
  // An id without a user record is dropped, as there would be no name to show.
  const guests = meeting.mvIdList.flatMap((userId) => users[userId] ?? []);
  const listed = new Map<UserId, Participant>();
  // Members come before guests and the first entry wins, so somebody who is both keeps the member
  // fields.
  for (const person of [...members.filter(isListed), ...guests]) {
    if (!listed.has(person.userId)) listed.set(person.userId, person);
  }
  // `structuredClone` throws on a Vue reactive proxy, so the meeting has to be a plain object.
  return { ...structuredClone(meeting), members, membersWithMv: [...listed.values()] } as Merged<Given>;
}
