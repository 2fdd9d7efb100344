import { reactive } from "vue";
import type { Appointment, Meeting } from "../../../bridge/meetings.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { GONE, ReminderType } from "../../../common/codes/meeting.ts";
import { UserType } from "../../../common/codes/user.ts";
import { t } from "../../lib/translator.ts";
import { type ShownAttachment, stored } from "./useAttachments.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const STEP = 5 * MINUTE;

export const CUSTOM_END = 0;
export const DURATIONS = [
  { value: 30, label: "30分钟" },
  { value: 60, label: "1小时" },
  { value: 120, label: "2小时" },
  { value: 180, label: "3小时" },
  { value: CUSTOM_END, label: "自定义结束时间" },
];
export const REMINDERS = [
  { value: 0, label: "无提醒" },
  { value: 300, label: "5分钟前" },
  { value: 900, label: "15分钟前" },
  { value: 3600, label: "1小时前" },
  { value: 86400, label: "一天前" },
];
export const CLOCK_TIMES = Array.from({ length: (24 * HOUR) / STEP }, (_, at) => clockText(at * 5));

/** What somebody fills in to book a meeting. Day and time are separate, so that either can be chosen first. */
export interface Draft {
  topic: string;
  isVideo: boolean;
  startDay: Date;
  startTime: string;
  /** Minutes, or `CUSTOM_END`. */
  duration: number;
  endDay: Date;
  endTime: string;
  reminderTime: number;
  remark: string;
  people: (Pick<UserRecord, "userId" | "name"> & Partial<UserRecord>)[];
  files: ShownAttachment[];
}

function clockText(minutes: number): string {
  return [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, "0")).join(":");
}

/** The next full five minutes. Just before midnight that is on the next day. */
function nextStep(time: number): [day: Date, clock: string] {
  const day = new Date(Math.ceil(time / STEP) * STEP);
  return [day, clockText(day.getHours() * 60 + day.getMinutes())];
}

function momentOf(day: Date, clock: string): number {
  const [hours = 0, minutes = 0] = clock.split(":").map(Number);
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes).getTime();
}

export function newDraft(now = Date.now()): Draft {
  const [startDay, startTime] = nextStep(now + MINUTE);
  const [endDay, endTime] = nextStep(now + MINUTE + HOUR);
  return reactive({
    topic: "",
    isVideo: false,
    startDay,
    startTime,
    duration: 60,
    endDay,
    endTime,
    reminderTime: 900,
    remark: "",
    people: [],
    files: [],
  });
}

export function draftOf(meeting: Meeting): Draft {
  const [startDay, startTime] = nextStep(meeting.beginTime * 1000);
  const [endDay, endTime] = nextStep(meeting.endTime * 1000);
  const isKnown = REMINDERS.some(({ value }) => value === meeting.reminderTime);
  return reactive({
    topic: meeting.topic,
    isVideo: meeting.isVideo,
    startDay,
    startTime,
    duration: CUSTOM_END,
    endDay,
    endTime,
    reminderTime: isKnown ? meeting.reminderTime : 900,
    remark: meeting.description,
    people: invitedTo(meeting),
    files: [...meeting.attach_list],
  });
}

/** Who is invited, by the names in the meeting. Removed people are left out, or they would be invited again. */
function invitedTo({ members, creator, mvIdList }: Meeting): Draft["people"] {
  const invited = members.filter(({ userId, memberFlag }) => userId !== creator && !(memberFlag & GONE));
  const guests = mvIdList.map((userId) => ({ userId, name: "", userType: UserType.kOuterUser }));
  return [...invited.map(({ userId, name }) => ({ userId, name })), ...guests];
}

/** Moves the end together with the start, so that the meeting keeps its length. */
export function setStart(draft: Draft, day: Date, clock: string): void {
  const length = momentOf(draft.endDay, draft.endTime) - momentOf(draft.startDay, draft.startTime);
  [draft.startDay, draft.startTime] = [day, clock];
  [draft.endDay, draft.endTime] = nextStep(momentOf(day, clock) + length);
}

/**
 * Moves a start that nobody has chosen forward, so that it is still ahead when the form is filled in. The end stays,
 * because somebody may have chosen that.
 */
export function suggestStart(draft: Draft, now = Date.now()): void {
  [draft.startDay, draft.startTime] = nextStep(now + MINUTE);
}

/** Changes from a duration to an end of one's own, an hour after the start. */
export function setCustomEnd(draft: Draft): void {
  [draft.endDay, draft.endTime] = nextStep(momentOf(draft.startDay, draft.startTime) + HOUR);
}

/** The request for the engine, or the text that says what is wrong with the form. */
export function checkAppointInfo(draft: Draft, now = Date.now()): { param: Appointment } | { tips: string } {
  const begin = momentOf(draft.startDay, draft.startTime);
  const end = draft.duration === CUSTOM_END ? momentOf(draft.endDay, draft.endTime) : begin + draft.duration * MINUTE;
  if (draft.topic.trim() === "") return { tips: t("请输入会议主题") };
  if (begin < now) return { tips: t("开始时间不可早于当前时间") };
  if (end <= begin) return { tips: t("开始时间不能大于结束时间") };
  const isGuest = ({ userType }: Draft["people"][number]) => userType === UserType.kOuterUser;
  const { reminderTime } = draft;
  return {
    param: {
      topic: draft.topic,
      remark: draft.remark,
      beginTime: begin / 1000,
      endTime: end / 1000,
      reminderType: reminderTime > 0 ? ReminderType.BeforeEvent : ReminderType.None,
      reminderTime,
      userIds: draft.people.filter((person) => !isGuest(person)).map(({ userId }) => userId),
      isVideo: draft.isVideo,
      mv_idlist: draft.people.filter(isGuest).map(({ userId }) => userId),
      attach_list: stored(draft.files),
    },
  };
}
