/*
 * Runs `endStandstill` against an imitated page whose replies all hang on one shared promise. A
 * page that stands still replies only after focus emulation was switched on, and the list of those
 * switches is what the tests compare.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { DevTools } from "./devtools.ts";
import { endStandstill } from "./standstill.ts";

/** A page that answers only once it has had the focus, if it stands still. Returns what the browser was told. */
function pageThat({ standsStill }: { standsStill: boolean }) {
  const told: boolean[] = [];
  const goesOn = Promise.withResolvers<void>();
  if (!standsStill) goesOn.resolve();
  const send = async (method: string, { enabled }: { enabled?: boolean }) => {
    // Recorded before the wait below, so a switch counts even if its reply is still held back.
    if (enabled !== undefined) told.push(enabled);
    if (enabled) goesOn.resolve();
    await goesOn.promise;
    return method === "Runtime.evaluate" ? { result: { value: true } } : {};
  };
  return { devtools: { send } as unknown as Pick<DevTools, "send">, told };
}

test("only a page that waits for its picture gets the focus, for a moment, and not when its window is back", async () => {
  const waiting = pageThat({ standsStill: true });
  await endStandstill(waiting.devtools, "", () => true);
  expect(waiting.told).toEqual([true, false]);

  const usual = pageThat({ standsStill: false });
  await endStandstill(usual.devtools, "", () => true);
  expect(usual.told).toEqual([]);

  const restored = pageThat({ standsStill: true });
  let isMinimized = true;
  const ended = endStandstill(restored.devtools, "", () => isMinimized);
  // 50 ms is well within the 500 ms the first question may take. The window is thus back before
  // that time is up, and the second `isUndrawn()` check leaves the focus alone.
  await sleep(50);
  isMinimized = false;
  await ended;
  expect(restored.told).toEqual([]);
});
