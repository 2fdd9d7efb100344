/*
 * Records the steps of quitting in one list and compares their order. The engine, the shell and
 * the settings are fakes that add a name when they are used, and fake timers let the long waits
 * pass at once. The rooms to leave are read from sharedObject, which outlives a test, so each test
 * sets both of them first.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ShellWindow } from "../shell/types.ts";
import { fakeShell, fakeWindow } from "./fakeShell.ts";
import { createQuit } from "./quit.ts";
import { sharedObject } from "./sharedObject.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Quits, and returns the names of all steps in their order. */
async function quit(engineAnswers: boolean, finishing = new Set<ShellWindow>()): Promise<string[]> {
  const steps: string[] = [];
  // The fake returns instead of ending the process, so the test run survives and the exit becomes
  // the last step.
  vi.spyOn(process, "exit").mockImplementation(() => steps.push("exit") as never);
  const invoke = (command: string, args = "", answer: (text: string) => void) => {
    steps.push(command + args);
    if (engineAnswers) setTimeout(answer, 100, "{}");
  };
  const closePages = async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    steps.push("pages");
  };
  const quitApp = createQuit({
    engine: { invoke, createPusher: vi.fn(), initKelvoSDK: vi.fn() },
    shell: { ...fakeShell([]), quit: closePages },
    instance: { onSecondStart: vi.fn(), takeNoMoreStarts: vi.fn(), release: vi.fn() },
    settings: { load: vi.fn(), apply: vi.fn(), setItem: vi.fn(), settled: async () => void steps.push("settings") },
    finishing,
  });
  quitApp();
  // The second call must add nothing: the expected lists hold each step once.
  quitApp();
  // An engine that answers takes 100 ms for a command, and the pages take 50 ms, so 300 ms are
  // enough. With a silent engine, the waiting has to be given up within 6100 ms.
  await vi.advanceTimersByTimeAsync(engineAnswers ? 300 : 6100);
  return steps;
}

/** Pages close first, because the engine serves some of them. */
const ENDING = ["settings", "pages", "application/releaseLibrary", "application/terminate", "exit"];
/**
 * Steps are compared as text, so the order of the keys matters here too.
 */
const leaving = (roomId: string) => `voip/closeVoipRoom${JSON.stringify({ roomId, reason: 1 })}`;

// When both rooms are set, only the one under remote control is left: 6, not 5.
test.each([
  ["without a call", { voipRoomId: 0, remoteRoomId: null }, true, ENDING],
  ["in a call", { voipRoomId: "5", remoteRoomId: null }, true, [leaving("5"), ...ENDING]],
  ["in a call and under remote control", { voipRoomId: "5", remoteRoomId: "6" }, true, [leaving("6"), ...ENDING]],
  ["with an engine that never answers", { voipRoomId: "5", remoteRoomId: null }, false, [leaving("5"), ...ENDING]],
])("quitting %s", async (_, rooms, engineAnswers, steps) => {
  Object.assign(sharedObject, rooms);
  expect(await quit(engineAnswers)).toEqual(steps);
});

test("what somebody has begun in a window ends before the pages close, unless it hangs", async () => {
  Object.assign(sharedObject, { voipRoomId: 0, remoteRoomId: null });
  const finishing = new Set([fakeWindow(1)]);
  setTimeout(() => finishing.clear(), 320);
  // The window is busy until 320 ms and only 300 have passed, so not even the settings step may
  // have run.
  expect(await quit(true, finishing)).toEqual([]);
  await vi.advanceTimersByTimeAsync(300);
  expect(process.exit).toHaveBeenCalled();

  // This set is never emptied and the engine is silent, yet quitting still has to reach its end.
  expect(await quit(false, new Set([fakeWindow(1)]))).toEqual(ENDING);
});
