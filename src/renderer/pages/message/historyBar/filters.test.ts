import { expect, test } from "vitest";
import { startOfRange } from "./filters.ts";

const at = (text: string) => Date.parse(text);

test.each([
  ["week", "2026-03-04T18:00:00", "2026-02-25"],
  ["week", "2026-03-05T00:00:00", "2026-02-26"],
  ["month", "2026-03-31T12:00:00", "2026-03-03"],
  ["month", "2028-03-31T12:00:00", "2028-03-02"],
  ["quarter", "2026-02-10T23:59:59", "2025-11-10"],
] as const)("the last %s, calculated on %s, begins on %s", (range, now, day) => {
  expect(startOfRange(range, at(now)) * 1000).toBe(at(`${day}T00:00:00`));
});
