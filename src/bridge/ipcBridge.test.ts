/*
 * Checks how the bridge matches answers to requests and hands pushes to listeners, with an
 * in-memory channel in the host's place. Sent commands land in `asked`; a test answers one by
 * delivering on its recorded reply name. Listeners and taken keys belong to the module, not to one
 * bridge, so tests that add listeners remove them before they end.
 */
import { afterEach, expect, test, vi } from "vitest";
import { COMMAND_CHANNEL, PUSH_CHANNEL } from "./broadcast.ts";
import { ipcBridge, type PushListener, request } from "./ipcBridge.ts";
import { openMemoryChannel } from "./memoryChannel.ts";
import { installPageHelpers } from "./pageHelpers.ts";

const asked: [reply: string, command: string, args: unknown][] = [];
const page = openMemoryChannel({
  message: (name, [reply, command, args]) => {
    expect(name).toBe(COMMAND_CHANNEL);
    asked.push([String(reply), String(command), args]);
  },
});
installPageHelpers(page);

afterEach(() => {
  asked.length = 0;
  vi.useRealTimers();
});

test("answers belong to the right requests in any order, also within a millisecond and with two bridges", async () => {
  // The stopped clock gives all three reply names the same time, so only the count shared by both
  // bridges tells them apart.
  vi.useFakeTimers();
  const callback = vi.fn();
  const first = request("features/getValue", { key: "a" }, callback);
  const second = new ipcBridge().request("features/getValue", { key: "b" });
  const third = request("application/terminate");
  // The third request is answered first, and each answer echoes its own command and arguments, so
  // a mix-up would show.
  for (const [reply, command, args] of asked.toReversed()) page.deliver(reply, { code: 0, data: { command, args } });

  const command = "features/getValue";
  expect(await first).toEqual({ code: 0, data: { command, args: { key: "a" } } });
  expect(await second).toEqual({ code: 0, data: { command, args: { key: "b" } } });
  expect(await third).toMatchObject({ data: { command: "application/terminate" } });
  expect(callback.mock.calls).toEqual([[await first]]);
});

test("arguments that cannot be sent fail at once", async () => {
  // The error is thrown inside the promise's executor, which turns it into a rejection.
  const key = 1n as unknown as string;
  await expect(request("features/getValue", { key })).rejects.toThrow(TypeError);
});

test("a second listener with the same key is ignored, and a listener is added once", () => {
  const bridge = new ipcBridge();
  const [first, second, free] = [vi.fn<PushListener>(), vi.fn<PushListener>(), vi.fn<PushListener>()];
  const push = (isNetworkReachable: boolean) =>
    page.deliver(PUSH_CHANNEL, { eventName: "network/change", eventData: { isNetworkReachable } });

  bridge.onPush(first, "message");
  new ipcBridge().onPush(second, "message");
  bridge.onPush(free);
  bridge.onPush(free);
  push(true);
  expect([first, second, free].map((listener) => listener.mock.calls.length)).toEqual([1, 0, 1]);

  // This frees the key: `false` reaches only `free`, then `second` can take "message" and gets
  // `true`, which makes 1, 1 and 3 calls.
  bridge.removePushListener(first, "message");
  push(false);
  bridge.onPush(second, "message");
  push(true);
  expect([first, second, free].map((listener) => listener.mock.calls.length)).toEqual([1, 1, 3]);

  bridge.removePushListener(second, "message");
  bridge.removePushListener(free);
});

test("a listener that another one removes during a push does not get that push", () => {
  const bridge = new ipcBridge();
  const removed = vi.fn<PushListener>();
  const remover = () => bridge.removePushListener(removed);
  bridge.onPush(remover);
  // Must be added after `remover`, which has to run first. The emitter still calls listeners
  // removed during an emit, so the bridge's own check is what stops this one.
  bridge.onPush(removed);
  page.deliver(PUSH_CHANNEL, {});
  expect(removed).not.toHaveBeenCalled();
  bridge.removePushListener(remover);
});
