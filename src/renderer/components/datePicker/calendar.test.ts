import { expect, test } from "vitest";
import { type Day, datesIn, daysAround, formatDate, modeOf, yearsAround } from "./calendar.ts";

const texts = {
  months: [..."ABCDEFGHIJKL"],
  monthsHead: [..."ABCDEFGHIJKL"].map((letter) => `${letter}!`),
};
const EVENING = new Date(2026, 2, 7, 21, 5, 9, 40);

test.each([
  ["YYYY-MM-DD HH:mm:ss", "2026-03-07 21:05:09"],
  ["M/D h:m:s.S", "3/7 9:5:9.40"],
  ["MMM DD, hh", "C 07, 09"],
  ["MMMM YYYY", "C! 2026"],
])("%s is written as %s", (format, text) => {
  expect(formatDate(EVENING, format, texts)).toBe(text);
});

test.each([0, 12])("at %i o'clock the twelve-hour list shows 12", (hour) => {
  expect(formatDate(new Date(2026, 0, 1, hour), "h hh", texts)).toBe("12 12");
});

test.each([
  ["YYYY-MM-DD HH:mm:ss", "time"],
  ["YYYY-MM-DD HH:mm", "day"],
  ["YYYY-MM", "month"],
  ["YYYY", "year"],
  ["", "day"],
])("the format %j lets people choose a %s", (format, mode) => {
  expect(modeOf(format)).toBe(mode);
});

const cell = ({ month, day }: Day) => `${month + 1}/${day}`;

test.each([
  ["begins on the first day of a week", 2026, 5, 1, "5/25", "7/5"],
  ["February of four full weeks", 2027, 1, 1, "1/25", "3/7"],
  ["January", 2026, 0, 1, "12/29", "2/8"],
  ["weeks from Sunday on", 2026, 5, 7, "5/31", "7/11"],
  ["Sunday as 0", 2026, 5, 0, "5/31", "7/11"],
  ["weeks from Wednesday on", 2026, 5, 3, "5/27", "7/7"],
])("a month is shown with the days around it, six weeks in all: %s", (_, year, month, dow, first, last) => {
  const days = daysAround(year, month, dow);
  expect([days.length, cell(days[0]!), cell(days.at(-1)!)]).toEqual([42, first, last]);
  const own = days.filter(({ beside }) => beside === 0);
  expect(own.map(({ day }) => day)).toEqual(own.map((_, at) => at + 1));
  expect(own.length).toBe(new Date(year, month + 1, 0).getDate());
});

test("a decade is shown with one year before and one after it", () => {
  expect([yearsAround(2024)[0], yearsAround(2024).at(-1)]).toEqual([2019, 2030]);
});

test.each([
  ["nothing", undefined, 0],
  ["no text", "", 0],
  ["no date", "soon", 0],
  ["half a range", [EVENING], 0],
  ["a text", "2026-03-07T21:05:09", 1],
  ["a range", [EVENING, EVENING], 2],
])("dates in a value: %s", (_, value, count) => {
  expect(datesIn(value)).toHaveLength(count);
});
