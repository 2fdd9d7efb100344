/*
 * Runs calls at given times against a simulated clock and compares when the work was done.
 */
import { afterEach, expect, test, vi } from "vitest";
import { paced } from "./paced.ts";

afterEach(() => vi.useRealTimers());

// In the flood, the calls at 20 and 30 are combined into the work at 100, and the one at 210 waits
// until 300.
test.each([
  ["a few calls are not held up", [0, 10, 150], [0, 10, 150]],
  ["a flood is paced, and its last call is not lost", [0, 10, 20, 30, 110, 120, 210], [0, 10, 100, 200, 300]],
  ["after a flood all is as before", [0, 1, 2, 250, 251], [0, 1, 100, 250, 251]],
])("calls that are limited in their rate: %s", (_, calls, expected) => {
  vi.useFakeTimers({ now: 0 });
  const done: number[] = [];
  const call = paced(() => done.push(Date.now()), { everyMs: 100, atOnce: 2 });
  for (const at of calls) setTimeout(call, at);
  vi.runAllTimers();
  expect(done).toEqual(expected);
});
