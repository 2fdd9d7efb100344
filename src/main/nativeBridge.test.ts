import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import type { EngineEvents, EngineLibrary } from "../bridge/native.ts";
import { createWindowSenders } from "./broadcast.ts";
import { type FakeWindow, fakeShell, fakeWindow } from "./fakeShell.ts";
import { createNativeBridge } from "./nativeBridge.ts";
import { createRequestTable } from "./requestTable.ts";

const REFUSED = { code: 1, data: {} };

function start(windows: FakeWindow[], answers: (command: string, argsText?: string) => string = () => "{}") {
  const events = new EventEmitter<EngineEvents>();
  const engine: EngineLibrary = {
    invoke: (command, argsText, callback) => {
      const answer = answers(command, argsText);
      setImmediate(() => callback(answer));
    },
    createPusher: () => events,
    initKelvoSDK: () => 0,
  };
  const table = createRequestTable();
  const bridge = createNativeBridge(
    engine,
    createWindowSenders(fakeShell(windows), () => windows[0]),
  );
  bridge.listen(table, () => {});
  const order = (window: FakeWindow, name: string, ...args: unknown[]) =>
    table.message({ window, kind: "own" }, name, args);
  return { bridge, events, order };
}

test.each<[string, string, unknown]>([
  ["JSON text", '{"code":0,"data":"[1,2]"}', { code: 0, data: [1, 2] }],
  ["a record", '{"code":0,"data":{"a":1}}', { code: 0, data: { a: 1 } }],
  ["a list of one number", '{"code":0,"data":[1]}', { code: 0, data: [1] }],
  ["no data", '{"code":0}', { code: 0, data: {} }],
  ["an empty text", '{"code":0,"data":""}', { code: 0, data: {} }],
  ["an empty text of a failure", '{"code":4,"data":""}', { code: 4, data: "" }],
  ["plain text of a failure", '{"code":7,"data":"no such file"}', { code: 7, data: "no such file" }],
  ["fields beside the code", '{"code":0,"server_code":-9,"data":"{}"}', { code: 0, server_code: -9, data: {} }],
  ["no JSON", "oops", REFUSED],
  ["no record", "null", REFUSED],
])("an engine's answer with %s", async (_, answerText, result) => {
  const window = fakeWindow(1);
  const { order } = start([window], () => answerText);
  order(window, "ipc-channel-renderer-2-main", "reply", "features/getValue", { key: "a" }, 0);
  await vi.waitFor(() => expect(window.sent).toEqual([["reply", result]]));
});

test("a command that the engine refuses is answered and logged", async () => {
  const window = fakeWindow(1);
  const logged: unknown[] = [];
  const { order, bridge } = start([window], (command, argsText) => {
    if (command !== "debug/writeLog") throw new Error("engine is gone");
    logged.push(JSON.parse(argsText!));
    return "{}";
  });
  order(window, "ipc-channel-renderer-2-main", "reply", "application/terminate", null, 0);
  await vi.waitFor(() => expect(window.sent).toEqual([["reply", REFUSED]]));
  const msg = "[bridge] application/terminate failed: Error: engine is gone";
  expect(logged).toEqual([{ logs: [{ level: 0, msg }] }]);
  await expect(bridge.addonInvoke("application/terminate")).rejects.toThrow("engine is gone");
});

test("a window that is closed before the answer is ignored", async () => {
  const [closed, open] = [fakeWindow(1), fakeWindow(2)];
  const { order } = start([closed, open], (_, argsText) => `{"code":0,"data":${JSON.stringify(argsText ?? "none")}}`);
  order(closed, "ipc-channel-renderer-2-main", "reply", "features/getValue", { key: "a" }, 0);
  closed.close();
  order(open, "ipc-channel-renderer-2-main", "reply", "features/getValue", { key: "b" }, 0);
  await vi.waitFor(() => expect(open.sent).toEqual([["reply", { code: 0, data: { key: "b" } }]]));
  expect(closed.sent).toEqual([]);
});

const event = (eventName: string, eventData: unknown = {}) =>
  JSON.stringify({ eventName, eventData: JSON.stringify(eventData) });

test("events reach the windows that need them, numbered from 1", () => {
  const [main, hidden, shown, call, meeting, remote] = [
    fakeWindow(1, false),
    fakeWindow(2, false),
    fakeWindow(3),
    fakeWindow(4),
    fakeWindow(5, false),
    fakeWindow(6),
  ];
  const windows = [main, hidden, shown, call, meeting, remote];
  const { events, order } = start(windows);
  events.emit("kelvoSdkEvent", event("voip/memberChange"));
  order(main, "setVoipWinId", 4);
  order(main, "setMeetingWinId", 5);
  order(main, "setRemoteWinId", 6);

  events.emit("kelvoSdkEvent", event("network/change"));
  events.emit("kelvoSdkEvent", event("voip/memberChange"));
  events.emit("kelvoSdkEvent", event("meeting/onMemberChange"));
  events.emit("kelvoVoipVideoEvent", 2, 1, 1.5, "42", new Uint8Array(8));
  events.emit("kelvoVoipAudioEvent", new Uint8Array(4));
  expect(windows.map(({ sent }) => sent.map(([, push]) => (push as { pushSeq: number }).pushSeq))).toEqual([
    [2],
    [],
    [2],
    [2, 3, 5, 6],
    [4, 5, 6],
    [2, 3, 5],
  ]);
  expect(remote.sent.at(-1)).toEqual([
    "ipc-channel-main-2-renderers",
    {
      eventName: "voip/voipCaptureVideo",
      eventData: { code: 0, data: { width: 2, height: 1, zoom: 1.5, userId: "42", imageData: new Uint8Array(8) } },
      pushSeq: 5,
    },
  ]);
});

test("orders for a call's devices reach the window that has registered for them", () => {
  const [main, call, bar] = [fakeWindow(1), fakeWindow(2, false), fakeWindow(3)];
  const { events, order } = start([main, call, bar]);
  order(call, "holdMedia", "voip");
  order(bar, "holdMedia", "beRemote");
  const eventData = { holder: "voip", orderId: 1, order: { do: "end" } };
  events.emit("kelvoSdkEvent", event("media/order", eventData));
  expect([main.sent, bar.sent]).toEqual([[], []]);
  expect(call.sent).toMatchObject([["ipc-channel-main-2-renderers", { eventData }]]);
});

test.each([
  ["data of a success stays text", event("a/b", { code: 0, data: "[1]" }), { code: 0, data: "[1]" }],
  ["data of a failure is read", event("a/b", { code: 3, data: "[1]" }), { code: 3, data: [1] }],
  ["plain text of a failure", event("a/b", { code: 3, data: "busy" }), { code: 3, data: "busy" }],
  ["unreadable data", '{"eventName":"a/b","eventData":"{"}', {}],
  ["an unreadable event", "oops", {}],
])("an event of the engine with %s", (_, text, eventData) => {
  const window = fakeWindow(1);
  start([window]).events.emit("kelvoSdkEvent", text);
  expect(window.sent).toMatchObject([["ipc-channel-main-2-renderers", { eventData, pushSeq: 1 }]]);
  expect(window.sent[0]![1]).toHaveProperty("eventData", eventData);
});
