import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as times from "./times.ts";
import { loadTranslations } from "./translator.ts";

const local = (text: string) => Date.parse(text);
const NOW = "2026-03-04T18:00:00"; // a Wednesday

beforeEach(() => {
  vi.stubGlobal("document", { documentElement: {} });
  vi.useFakeTimers({ now: local(NOW) });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  times.setTimeformat("12h");
  return loadTranslations("?lang=zh_CN");
});

const LISTED: [what: string, time: string, short: string, detailed: string][] = [
  ["half a minute ago", "2026-03-04T17:59:30", "刚刚", "下午 5:59"],
  ["a minute ago", "2026-03-04T17:59:00", "1分钟前", "下午 5:59"],
  ["nearly an hour ago", "2026-03-04T17:00:01", "59分钟前", "下午 5:00"],
  ["an hour ago", "2026-03-04T17:00:00", "下午 5:00", "下午 5:00"],
  ["at noon", "2026-03-04T12:30:00", "下午 12:30", "下午 12:30"],
  ["in the morning", "2026-03-04T09:05:00", "上午 09:05", "上午 09:05"],
  ["at midnight", "2026-03-04T00:00:00", "上午 00:00", "上午 00:00"],
  ["just before midnight", "2026-03-03T23:59:59", "昨天", "昨天 下午 11:59"],
  ["yesterday's first second", "2026-03-03T00:00:00", "昨天", "昨天 上午 00:00"],
  ["the day before yesterday", "2026-03-02T23:59:59", "星期一", "星期一 下午 11:59"],
  ["nearly seven days ago", "2026-02-25T18:00:01", "星期三", "星期三 下午 6:00"],
  ["seven days ago", "2026-02-25T18:00:00", "2/25", "2月25日 下午 6:00"],
  ["new year", "2026-01-01T00:00:00", "1/1", "1月1日 上午 00:00"],
  ["last year's end", "2025-12-31T23:59:59", "2025/12/31", "2025年12月31日 下午 11:59"],
];

test.each(["Asia/Shanghai", "America/New_York", "Pacific/Auckland"])(
  "times in lists, read in %s, follow the local clock",
  (zone) => {
    vi.stubEnv("TZ", zone);
    const shown = LISTED.map(([what, time]) => {
      const texts = [false, true].map((detailed) => times.getTimeStringAuto(local(time), detailed, local(NOW)));
      return [what, time, ...texts];
    });
    expect(shown).toEqual(LISTED);
    expect(times.setHistorySendMsgTime(local("2025-12-31T23:59:59") / 1000, local(NOW))).toBe("2025-12-31 23:59:59");
    expect(times.setHistorySendMsgTime(local("2026-01-01T00:00:00") / 1000, local(NOW))).toBe("1-1 00:00:00");
  },
);

test("days are calendar days, also when daylight saving time begins or ends", () => {
  vi.stubEnv("TZ", "America/St_Johns"); // forward on the 8th of March, back on the 1st of November
  const short = (time: string, now: string) => times.getTimeStringAuto(local(time), false, local(now));
  expect(short("2026-03-07T18:00:00", "2026-03-14T18:00:00")).toBe("3/7"); // an hour less than seven days
  expect(short("2026-10-31T18:30:00", "2026-11-07T18:00:00")).toBe("星期六"); // more than seven days
  expect(short("2026-11-01T00:30:00", "2026-11-01T23:30:00")).toBe("上午 00:30");
  expect(times.startOfDay(local("2026-03-08T20:00:00"))).toEqual(new Date("2026-03-08T00:00:00-03:30"));
  expect(times.timeBefore(local("2026-03-10T09:00:00"), { days: 7 })).toEqual(new Date("2026-03-03T09:00:00-03:30"));
});

test("times in English and with a clock of 24 hours", async () => {
  await loadTranslations("?lang=en_US");
  const ago = (minutes: number) => times.getTimeStringAuto(local(NOW) - minutes * 60_000, false, local(NOW));
  expect([ago(1), ago(5), ago(24 * 60)]).toEqual(["1 min", "5 min", "Yesterday"]);
  expect(times.getTimeStringAuto(local("2025-12-31T13:05:00"), true, local(NOW))).toBe("12/31/2025 1:05 PM");
  expect(times.getTimeStringAuto(local("2025-12-31T00:10:00"), true, local(NOW))).toBe("12/31/2025 12:10 AM");
  const [start, end] = [local("2026-03-08T11:58:00"), local("2026-03-09T00:45:00")];
  expect(times.getMeetingRangeTime(start, end, "date")).toBe("3/8 Sun 11:58 - 3/9 Mon 00:45");
  times.setTimeformat("24h");
  expect(ago(60)).toBe("17:00");
});

test.each([
  ["2026-03-04T00:00:00", "今天"],
  ["2026-03-03T23:59:59", "昨天"],
  ["2026-02-26T12:00:00", "星期四"],
  ["2026-02-25T12:00:00", "2月25日"],
  ["2025-12-31T12:00:00", "2025年12月31日"],
])("the time of a favourite of %s: %s", (time, expected) => {
  expect(times.getFavoriteTimeString(local(time), local(NOW))).toBe(expected);
});

test.each([
  ["yyyyMMddhhmmss", "20240305090703"],
  ["yy-M-d h:m:s.S q", "24-3-5 9:7:3.45 1"],
  ["YYYY年M月d日", "2024年3月5日"],
  ["MM MM", "03 MM"],
])("the date pattern %s", (pattern, expected) => {
  expect(times.DateFormat(new Date(2024, 2, 5, 9, 7, 3, 45), pattern)).toBe(expected);
});

test.each([
  ["2026-03-01T12:00:00", "3.01"],
  ["2026-03-03T23:59:59", "昨天"],
  ["2026-03-04T00:00:00", "今天"],
  ["2026-03-05T23:59:59", "明天"],
  ["2026-03-06T00:00:00", "3.06"],
])("the day of %s is called %s", (time, expected) => {
  expect(times.getWitchDay(local(time))).toBe(expected);
});

test("the times of meetings", () => {
  const start = local("2026-03-08T11:58:00");
  const end = local("2026-03-08T13:00:00");
  expect(times.getMeetingListTime(start)).toBe("3月8日 星期日");
  expect(times.getMeetingListTime(start, true)).toBe("2026年3月8日 星期日");
  expect(times.getMeetingRangeTime(start, end, "day")).toBe("上午 11:58 - 13:00");
  expect(times.getMeetingRangeTime(start, end, "date")).toBe("3月8日周日 11:58 - 13:00");
  const later = local("2026-03-10T00:45:00");
  expect(times.getMeetingRangeTime(start, later, "date")).toBe("3月8日周日 11:58 - 3月10日周二 00:45");
  expect([end, later].map((time) => times.getMeetingEndTime(start, time))).toEqual(["13:00", "3月10日 周二 00:45"]);
  expect(times.getTimeStrWithConfig(end, false, true, true)).toBe("3月8日 周日 下午 01:00");
  expect(times.getTimeStrHourAndMins(local("2026-03-08T12:30:00"))).toBe("下午 12:30");
  expect(times.getTimeStrHourAndMins(local("2026-03-08T00:15:00"), false)).toBe("00:15");
});

test.each([
  ["10:55:59", "10:55"],
  ["10:56:00", "11:00"],
  ["23:58:00", "00:00"],
])("a meeting planned at %s begins at %s", (time, expected) => {
  expect(times.getMeetingHMTime(local(`2026-03-08T${time}`))).toBe(expected);
});

test.each([
  [75, "01:15"],
  [3725, "01:02:05"],
])("after %i s a call has the duration %s", (seconds, expected) => {
  expect(times.diffTime(Date.now() - seconds * 1000 - 999)).toBe(expected);
});
