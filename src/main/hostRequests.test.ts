import { beforeEach, expect, test } from "vitest";
import type { Sender } from "../shell/types.ts";
import { fakeShell, fakeWindow } from "./fakeShell.ts";
import { serveHostRequests } from "./hostRequests.ts";
import { createRequestTable, type RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

let [main, chat, hidden] = [fakeWindow(1), fakeWindow(2), fakeWindow(3)];
let table: RequestTable;

beforeEach(() => {
  [main, chat, hidden] = [fakeWindow(1, false), fakeWindow(2), fakeWindow(3, false)];
  table = createRequestTable();
  serveHostRequests(table, fakeShell([main, chat, hidden]), () => (main.isDestroyed() ? undefined : main));
});

const ask = (name: string, ...args: unknown[]) => askAs("own", name, ...args);
const askAs = (kind: Sender["kind"], name: string, ...args: unknown[]) =>
  table.request({ window: chat, kind }, name, args, "answered");

test("shared values are written and read by path, and missing records on the way are created", async () => {
  await ask("set_global_attribute", "sharedObject.dragdrop.draggingId", 3);
  expect(await ask("get_global_attribute", "dragdrop")).toMatchObject({ draggingId: 3, isFromEditor: false });
  await ask("set_global_attribute", "permission.authing", 2);
  expect(sharedObject.permission.authing).toBe(2);

  expect(await ask("get_global_attribute", "sharedObject.absent.deeper")).toBeUndefined();
  await ask("set_global_attribute", "sharedObject.absent.deeper", 1);
  expect(await ask("get_global_attribute", "sharedObject.absent")).toEqual({ deeper: 1 });
  await expect(ask("set_global_attribute", "homeDir.deeper", 1)).rejects.toThrow("homeDir");
});

test.each(["__proto__.x", "permission.constructor.prototype.x", "mainWindow", "sharedObject.trayMessageWin.close"])(
  "pages cannot access %s",
  async (path) => {
    await expect(ask("get_global_attribute", path)).rejects.toThrow("not shared");
    await expect(ask("set_global_attribute", path, 1)).rejects.toThrow("not shared");
  },
);

test("a foreign page inside ours cannot send requests", async () => {
  await expect(askAs("embedded", "get_global_attribute", "homeDir")).rejects.toThrow();
  await expect(askAs("embedded", "invoke_current_window", "close")).rejects.toThrow();
  table.message({ window: chat, kind: "embedded" }, "showRemoteTip", [true]);
  expect(main.sent).toEqual([]);
  expect(chat.isDestroyed()).toBe(false);
});

test("windows are called by id, and calling a closed one is not an error", async () => {
  expect(await ask("invoke_window", 3, "getTitle")).toBe("Window 3");
  expect(await ask("invoke_main_window", ["getTitle"])).toEqual(["Window 1"]);
  await ask("send_msg_by_winId", 3, "hello", 1, 2);
  await ask("invoke_window_with_funcwarp", 3, { funcWarp: { name: "callback" }, resp: "done" });
  expect(hidden.sent).toEqual([
    ["hello", 1, 2],
    ["callback", "done"],
  ]);

  hidden.close();
  main.close();
  expect(await ask("invoke_window", 3, "getTitle")).toBeUndefined();
  expect(await ask("invoke_main_window", "getTitle")).toBe(false);
  expect(await ask("get_avatar_cache")).toBe(false);
  expect(await ask("send_msg_by_winId", 3, "hello")).toBeUndefined();
  expect(await ask("invoke_window_with_funcwarp", 3, { funcWarp: { name: "callback" } })).toEqual({
    msg: "win is null! type: 3",
  });
  expect(await ask("is_validWin", 3)).toBe(false);
  expect(await ask("is_validWin", null)).toBe(false);
  expect(await ask("invoke_window_isDestroyed", 3)).toBe(true);
  expect(await ask("get_cur_window")).toBe(-1);
});

test("pages' pushes reach visible windows and the main one, tips reach everybody but the sender", async () => {
  const push = { eventName: "customevent/a", eventData: 1 };
  await ask("ipc-channel-main-2-renderers", push);
  table.message({ window: chat, kind: "own" }, "showRemoteTip", [true, { conversationId: "7" }]);
  const pushed = ["ipc-channel-main-2-renderers", push];
  const tip = ["showRemoteTip", true, { conversationId: "7" }];
  expect([main, chat, hidden].map(({ sent }) => sent)).toEqual([[pushed, tip], [pushed], [tip]]);
});

test("every window that waits for the cache of portraits gets it once", async () => {
  await ask("get_avatar_cache");
  await table.request({ window: hidden, kind: "own" }, "get_avatar_cache", [], "answered");
  expect(main.sent).toEqual([["getAvatarCache"], ["getAvatarCache"]]);
  await table.request({ window: main, kind: "own" }, "set_avatar_cache", [{ 7: "a.png" }], "answered");
  await table.request({ window: main, kind: "own" }, "set_avatar_cache", [{ 7: "a.png" }], "answered");
  expect([chat, hidden].map(({ sent }) => sent)).toEqual([
    [["getAvatarCache", { 7: "a.png" }]],
    [["getAvatarCache", { 7: "a.png" }]],
  ]);
});
