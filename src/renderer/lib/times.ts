import { ref } from "vue";
import { LANGUAGES } from "../../common/texts.ts";
import { i18n, t, tc } from "./translator.ts";

/** Milliseconds since the epoch, or a date. */
type Time = number | Date;
/** A date whose UTC fields hold the local time, so that no time zone changes it again. */
type Wall = Date;

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const DAYS = ["星期日", "星期一", "星期二", "星期三", "星期四", "星期五", "星期六"];
const SHORT_DAYS = ["周日", "周一", "周二", "周三", "周四", "周五", "周六"];

const isTwelveHours = ref(true);

/** Uses the desktop's format. Texts on the screen are updated. */
export function setTimeformat(format: "12h" | "24h"): void {
  isTwelveHours.value = format === "12h";
}

const wallAt = (time: Time): Wall => new Date(Number(time) - new Date(time).getTimezoneOffset() * MINUTE);

const dayNumber = (wall: Wall) => Math.floor(Number(wall) / DAY);
const isSameYear = (a: Wall, b: Wall) => a.getUTCFullYear() === b.getUTCFullYear();

// Patterns

/** For example "yyyy-MM-dd hh:mm:ss"; "q" is the quarter and "S" milliseconds. A single letter has no leading zero. */
export function DateFormat(time: Time, pattern: string): string {
  return format(wallAt(time), pattern);
}

function format(wall: Wall, pattern: string): string {
  const parts: [letter: RegExp, value: number][] = [
    [/M+/, wall.getUTCMonth() + 1],
    [/d+/, wall.getUTCDate()],
    [/h+/, wall.getUTCHours()],
    [/m+/, wall.getUTCMinutes()],
    [/s+/, wall.getUTCSeconds()],
    [/q+/, Math.floor(wall.getUTCMonth() / 3) + 1],
    [/S+/, wall.getUTCMilliseconds()],
  ];
  const withYear = pattern.replace(/y+/i, (run) => String(wall.getUTCFullYear()).slice(-run.length));
  return parts.reduce(
    (text, [letter, value]) => text.replace(letter, (run) => (run.length > 1 ? twoDigits(value) : String(value))),
    withYear,
  );
}

const twoDigits = (value: number) => String(value).padStart(2, "0").slice(-2);

export function addZero(value: number | string): string {
  return String(value).padStart(2, "0");
}

/** The current year is left out. */
function dateText(wall: Wall, today: Wall, keepYear = false): string {
  return format(wall, keepYear || !isSameYear(wall, today) ? t("yyyy年M月d日") : t("M月d日"));
}

// How long ago something was

/** A short text for lists. `isDetailed` adds the time for places with more room. */
export function getTimeStringAuto(time: Time, isDetailed = false, now: Time = Date.now()): string {
  const past = Number(now) - Number(time);
  if (!isDetailed && past < MINUTE) return t("刚刚");
  if (!isDetailed && past < HOUR) return tc("{a}分钟前", Math.floor(past / MINUTE));

  const [wall, today] = [wallAt(time), wallAt(now)];
  const clock = clockText(wall);
  const daysAgo = dayNumber(today) - dayNumber(wall);
  if (daysAgo === 0) return clock;
  const day = daysAgo === 1 ? t("昨天") : Number(today) - Number(wall) < 7 * DAY ? dayName(wall) : undefined;
  if (isDetailed) return `${day ?? dateText(wall, today)} ${clock}`;
  if (day) return day;
  return format(wall, isSameYear(wall, today) ? "M/d" : "yyyy/M/d");
}

function clockText(wall: Wall): string {
  const hour = wall.getUTCHours();
  const minutes = twoDigits(wall.getUTCMinutes());
  if (!isTwelveHours.value) return `${twoDigits(hour)}:${minutes}`;
  const shown = hour <= 12 && LANGUAGES[i18n.locale].hasMorningsOf24Hours ? twoDigits(hour) : hour % 12 || 12;
  return withHalfDay(hour, `${shown}:${minutes}`);
}

/** Chinese names the half of the day before the time, English after it. */
const withHalfDay = (hour: number, a: string) => (hour < 12 ? t("上午 {a}", { a }) : t("下午 {a}", { a }));

export function getFavoriteTimeString(time: Time, now: Time = Date.now()): string {
  const [wall, today] = [wallAt(time), wallAt(now)];
  const daysAgo = dayNumber(today) - dayNumber(wall);
  if (daysAgo === 0) return t("今天");
  if (daysAgo === 1) return t("昨天");
  return daysAgo <= 6 ? dayName(wall) : dateText(wall, today);
}

/** The year, month and day of what somebody has said or kept. */
export function getDateParts(time: Time): [year: number, month: number, day: number] {
  const wall = wallAt(time);
  return [wall.getUTCFullYear(), wall.getUTCMonth() + 1, wall.getUTCDate()];
}

export function setHistorySendMsgTime(seconds: number, now: Time = Date.now()): string {
  const wall = wallAt(seconds * SECOND);
  return format(wall, isSameYear(wall, wallAt(now)) ? "M-d hh:mm:ss" : "yyyy-M-d hh:mm:ss");
}

/** The title above messages of one day, with the year if it is another one. */
export function getDayTitle(seconds: number, now: Time = Date.now()): string {
  const wall = wallAt(seconds * SECOND);
  return format(wall, isSameYear(wall, wallAt(now)) ? "MM-dd" : "yyyy-MM-dd");
}

/** The time since `start` in minutes and seconds, with hours if necessary. */
export function diffTime(start: number): string {
  const seconds = getMsDiffTime(start);
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts
    .slice(parts[0] ? 0 : 1)
    .map(addZero)
    .join(":");
}

/** The time since `start` in whole seconds. */
export function getMsDiffTime(start: number): number {
  return Math.floor((Date.now() - start) / SECOND);
}

// Days

export function isSameDay(a: Time, b: Time): boolean {
  return dayNumber(wallAt(a)) === dayNumber(wallAt(b));
}

export function getWitchDay(time: Time, now: Time = Date.now()): string {
  const near = ["昨天", "今天", "明天"][dayNumber(wallAt(time)) - dayNumber(wallAt(now)) + 1];
  return near ? t(near) : DateFormat(time, "M.dd");
}

export function getWeek(time: Time, isShort = false): string {
  return dayName(wallAt(time), isShort);
}

function dayName(wall: Wall, isShort = false): string {
  return t((isShort ? SHORT_DAYS : DAYS)[wall.getUTCDay()] ?? "");
}

export function getHalfDayStrByHour(hour: number): string {
  return hour < 12 ? t("上午") : t("下午");
}

// Meetings

export function getMeetingListTime(time: Time, keepYear = false): string {
  return `${dateText(wallAt(time), wallAt(Date.now()), keepYear)} ${getWeek(time)}`;
}

export function getMeetingRangeTime(start: Time, end: Time, mode?: "day" | "date"): string {
  const wall = wallAt(start);
  const prefix = mode === "day" ? getHalfDayStrByHour(wall.getUTCHours()) : mode === "date" ? shortDate(start) : "";
  const until = isSameDay(start, end) ? "" : `${shortDate(end)} `;
  return `${prefix} ${DateFormat(start, "hh:mm")} - ${until}${DateFormat(end, "hh:mm")}`;
}

function shortDate(time: Time): string {
  return dateText(wallAt(time), wallAt(Date.now())) + LANGUAGES[i18n.locale].beforeWeekday + getWeek(time, true);
}

/** The end of a meeting. The day is added if it differs from that of the start. */
export function getMeetingEndTime(start: Time, end: Time): string {
  return isSameDay(start, end)
    ? getTimeStrHourAndMins(end, false)
    : getTimeStrWithConfig(end, false, true, true, false);
}

export function getTimeStrWithConfig(
  time: Time,
  keepYear: boolean,
  withDay: boolean,
  withTime: boolean,
  twelveHour = isTwelveHours.value,
): string {
  const date = dateText(wallAt(time), wallAt(Date.now()), keepYear);
  const parts = [date, withDay && getWeek(time, true), withTime && getTimeStrHourAndMins(time, twelveHour)];
  return parts.filter(Boolean).join(" ");
}

export function getTimeStrHourAndMins(time: Time, twelveHour = isTwelveHours.value): string {
  const hour = wallAt(time).getUTCHours();
  const minutes = DateFormat(time, "mm");
  if (!twelveHour) return `${twoDigits(hour)}:${minutes}`;
  return withHalfDay(hour, `${twoDigits(hour > 12 ? hour - 12 : hour)}:${minutes}`);
}

/** The time, rounded to five minutes. */
export function getMeetingHMTime(time: Time): string {
  const step = 5 * MINUTE;
  const wall = Math.floor(Number(wallAt(time)) / MINUTE) * MINUTE;
  return format(new Date(Math.ceil(wall / step) * step), "hh:mm");
}

// Days of a calendar

/** The first moment of a day. That is not midnight where clocks are put forward then. */
export const startOfDay = (time: Time): Date => new Date(new Date(time).setHours(0, 0, 0, 0));

/** The same time on an earlier day. If that month is too short, the date moves into the next one. */
export function timeBefore(time: Time, { months = 0, days = 0 }: { months?: number; days?: number }): Date {
  const date = new Date(time);
  date.setMonth(date.getMonth() - months, date.getDate() - days);
  return date;
}

/** The title above messages of one day. */
export function dayText(seconds: number, now: Time = Date.now()): string {
  return dateText(wallAt(seconds * SECOND), wallAt(now));
}
