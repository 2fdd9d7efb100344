/*
 * Checks the fallbacks and bounds of both polling rules.
 */
import { expect, test } from "vitest";
import { isWorthAsking, pollingInterval } from "./polling.ts";

// 5 seconds is too short and becomes 60, while false and -1 give the default of 180.
test.each([
  ["30", 30_000],
  ["5", 60_000],
  [false, 180_000],
  [-1, 180_000],
])("with the setting %s, the presence of members is requested every %i ms", (setting, interval) => {
  expect(pollingInterval(setting)).toBe(interval);
});

// The limit itself is already too many.
test.each([
  [1999, false, true],
  [2000, false, false],
  [50, "50", false],
  [0, "50", false],
])("the presence of %i members with the limit %s is requested: %s", (count, limit, isAsked) => {
  expect(isWorthAsking(count, limit)).toBe(isAsked);
});
