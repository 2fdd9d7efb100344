/*
 * Checks the grouping, order and titles of days against a fixed present.
 */
import { expect, test } from "vitest";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { groupedByDay } from "./dayGroups.ts";

/**
 * Times without an offset are parsed as local time, so the result holds in any time zone. Messages
 * count in seconds.
 */
const at = (name: string, time: string, given: Partial<PageMessage> = {}) =>
  ({ name, sendTime: Date.parse(time) / 1000, ...given }) as PageMessage;

test("files are grouped by day in the machine's time zone, with the year if it is another one", () => {
  const files = [
    at("a", "2026-03-07T00:10"),
    at("b", "2026-03-07T23:50"),
    at("c", "2025-03-07T12:00"),
    at("d", "2025-12-31T23:59"),
    at("e", "2026-03-07T00:10"),
    at("f", "2025-01-01T00:00", { receivedTime: Date.parse("2026-01-01T00:00") / 1000 }),
  ];
  const groups = groupedByDay(files, Date.parse("2026-04-01T00:00"));
  // "a" and "e" have equal times and keep their given order after "b". For "f" the received time
  // outweighs the sent one.
  expect(groups.map(({ day, files }) => `${day} ${files.map(({ name }) => name).join("")}`)).toEqual([
    "03-07 bae",
    "01-01 f",
    "2025-12-31 d",
    "2025-03-07 c",
  ]);
});
