import { addZero } from "../../lib/times.ts";

export type Moment = Date | number | string;

export interface CalendarTexts {
  /** The first day of the week: 1 is Monday, 7 or 0 Sunday. */
  dow: number;
  hourTip: string;
  minuteTip: string;
  secondTip: string;
  /** Without it, the month is written before the year. */
  yearSuffix?: string;
  monthsHead: readonly string[];
  months: readonly string[];
  /** Names of the weekdays, beginning with Monday. */
  weeks: readonly string[];
  cancelTip: string;
  submitTip: string;
}

/** The smallest unit that can be chosen. */
export type Mode = "day" | "month" | "year" | "time";

export function modeOf(format: string): Mode {
  if (/s/.test(format) && /m/.test(format) && /h/i.test(format)) return "time";
  if (format.includes("D")) return "day";
  if (format.includes("M")) return "month";
  return format.includes("Y") ? "year" : "day";
}

/** The dates of a value. Nothing for an incomplete range or a text that is no time. */
export function datesIn(value: Moment | readonly Moment[] | undefined): Date[] {
  const given = Array.isArray(value) ? (value.length > 1 ? value : []) : value ? [value as Moment] : [];
  const dates = given.map((moment) => new Date(moment));
  return dates.some((date) => Number.isNaN(date.getTime())) ? [] : dates;
}

export function formatDate(date: Date, format: string, texts: Pick<CalendarTexts, "months" | "monthsHead">): string {
  const [month, hour] = [date.getMonth(), date.getHours()];
  const numbers: Record<string, number> = {
    M: month + 1,
    D: date.getDate(),
    H: hour,
    h: hour % 12 || 12,
    m: date.getMinutes(),
    s: date.getSeconds(),
  };
  const others: Record<string, string | undefined> = {
    YYYY: String(date.getFullYear()),
    MMM: texts.months[month],
    MMMM: texts.monthsHead[month],
    S: String(date.getMilliseconds()),
  };
  return format.replace(/([YMDHhmsS])\1*/g, (run, letter) => {
    const number = numbers[letter];
    if (number !== undefined && run.length <= 2) return run.length === 2 ? addZero(number) : String(number);
    return others[run] ?? run;
  });
}

export interface Day {
  year: number;
  /** From 0. */
  month: number;
  day: number;
  /** Of the month before or after the one that is shown. */
  beside: -1 | 0 | 1;
}

const CELLS = 42;

/** Six weeks, beginning with at least one day of the month before. */
export function daysAround(year: number, month: number, dow: number): Day[] {
  const weekday = new Date(year, month, 0).getDay() || 7;
  const leading = ((weekday - (dow || 7) + 7) % 7) + 1;
  return Array.from({ length: CELLS }, (_, at) => {
    const date = new Date(year, month, at + 1 - leading);
    const before = at < leading;
    const beside = before ? -1 : date.getMonth() === month ? 0 : 1;
    return { year: date.getFullYear(), month: date.getMonth(), day: date.getDate(), beside };
  });
}

const YEARS = 12;

export const decadeOf = (year: number): number => Math.floor(year / 10) * 10;

/** The first and the last year belong to other decades. */
export const yearsAround = (year: number): number[] =>
  Array.from({ length: YEARS }, (_, at) => decadeOf(year) - 1 + at);
