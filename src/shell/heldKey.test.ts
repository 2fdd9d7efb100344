/*
 * Replays timed key events against HeldKey on a fake clock and counts how often the key's action
 * runs. Each event is a text such as "500 release": the clock first advances to that millisecond,
 * so that timers due before it fire, and then the event is delivered with the same time.
 */
import { expect, test, vi } from "vitest";
import { HeldKey } from "./heldKey.ts";

const [TAB, OTHER] = [23, 24];

test.each<[string, string[], number]>([
  ["pressed once", ["0 press", "50 release"], 1],
  [
    "held until the display repeats it",
    ["0 press", "500 release", "500 press", "530 release", "531 press", "560 release"],
    1,
  ],
  ["pressed twice as quickly as possible", ["0 press", "20 release", "40 press", "60 release"], 2],
  ["followed by another key before it is released", ["0 press", "30 other", "50 release"], 1],
  ["followed by another key right after its release", ["0 press", "30 release", "40 other"], 1],
  ["not yet released", ["0 press"], 0],
  ["gone with its window before its release, and another one pressed later", ["0 press", "2000 other"], 0],
  ["gone with its window before its release, and pressed again later", ["0 press", "2000 press", "2050 release"], 1],
])("a key that is %s", (_, events, times) => {
  vi.useFakeTimers({ now: 0 });
  const act = vi.fn();
  const held = new HeldKey();
  for (const event of events) {
    const [at, kind] = event.split(" ");
    const time = Number(at);
    vi.advanceTimersByTime(time - Date.now());
    if (kind === "press") held.press({ keycode: TAB, time }, act);
    else if (kind === "other") held.press({ keycode: OTHER, time });
    else held.release({ keycode: TAB, time });
  }
  // The last release runs its action from a timer after 20 ms, so it needs this extra time before
  // the calls are counted.
  vi.advanceTimersByTime(100);
  expect(act).toHaveBeenCalledTimes(times);
  vi.useRealTimers();
});
