/*
 * Runs idleSeconds against a message bus started for the test, changing XDG_SESSION_TYPE between
 * calls to switch the source of the answer.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startBus, type TestBus } from "../../e2e/bus.ts";
import { idleSeconds } from "./desktopIdle.ts";

let bus: TestBus;

beforeAll(async () => {
  bus = await startBus();
  Object.assign(process.env, bus.env);
});
afterAll(() => bus.stop());

/** Whole seconds: with fractions, a touch between two checks could be missed. */
test("on Wayland the window manager is asked for the idle time, and not X", async () => {
  const seenByX = async () => 7999;
  process.env.XDG_SESSION_TYPE = "x11";
  expect(await idleSeconds(seenByX)).toBe(7);
  process.env.XDG_SESSION_TYPE = "wayland";
  expect(await idleSeconds(seenByX)).toBe(0); // no window manager answers
  // Served only now, because the check before needs a bus on which nobody answers. 42,999 ms round
  // down to 42, while X would still give 7.
  await bus.serve("org.gnome.Mutter.IdleMonitor", {
    "org.gnome.Mutter.IdleMonitor.GetIdletime": () => ["t", 42_999n],
  });
  expect(await idleSeconds(seenByX)).toBe(42);
});
