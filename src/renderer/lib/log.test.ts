/*
 * Exercises the log functions against a mocked `request`, so the tests decide when a write
 * finishes or fails. The first two tests cover the promise that callers get, the last one the
 * filter on global error events. That test clears the calls counted earlier before it counts its
 * own.
 */
import { expect, test, vi } from "vitest";
import { request } from "../../bridge/ipcBridge.ts";
import { errorSync, log, logSync, logUncaughtFaults } from "./log.ts";

vi.mock("../../bridge/ipcBridge.ts");

test("callers can wait until a line is written", async () => {
  const written = Promise.withResolvers<{ code: number; data: undefined }>();
  vi.mocked(request).mockReturnValue(written.promise);
  const done = vi.fn();
  const waiting = logSync("[app] x").then(done);
  expect(request).toHaveBeenCalledExactlyOnceWith("debug/writeLog", { logs: [{ level: 0, msg: "[info][app] x" }] });
  // If `write` did not await the request, `done` would already have run in this turn.
  await Promise.resolve();
  expect(done).not.toHaveBeenCalled();
  written.resolve({ code: 0, data: undefined });
  await waiting;
});

test("a line that cannot be written causes no error", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.mocked(request).mockRejectedValue(new Error("gone"));
  // `log` drops its promise, so a rejection inside it would surface as an unhandled one.
  log("x");
  await expect(errorSync("x")).resolves.toBeUndefined();
});

test("delayed notifications of size observers are not logged as errors", () => {
  vi.mocked(request).mockClear().mockResolvedValue({ code: 0, data: undefined });
  const page = new EventTarget();
  // The listeners go to a private target, so the test can send events without touching the real
  // global. `bind` is needed because the method only works on its own target.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  logUncaughtFaults();
  const happens = (fault: object) => page.dispatchEvent(Object.assign(new Event("error"), fault));
  happens({ message: "ResizeObserver loop completed with undelivered notifications.", error: null });
  happens({ message: "x is gone", filename: "a.js", error: "x" });
  const logs = [{ level: 4, msg: "[HTML_ERROR]:x is gone [in] a.js: x" }];
  expect(request).toHaveBeenCalledExactlyOnceWith("debug/writeLog", { logs });
});
