import { beforeEach, expect, test } from "vitest";
import { fakeShell, fakeWindow } from "./fakeShell.ts";
import type { LogicWindowFactory } from "./logicWindowFactory.ts";
import { serveRelays } from "./relayTable.ts";
import { createRequestTable, type RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

let [main, workspace, reserve] = [fakeWindow(1), fakeWindow(2), fakeWindow(3)];
let captures = [fakeWindow(4), fakeWindow(5, false)];
let table: RequestTable;

beforeEach(() => {
  [main, workspace, reserve] = [fakeWindow(1, false), fakeWindow(2), fakeWindow(3)];
  captures = [fakeWindow(4), fakeWindow(5, false)];
  table = createRequestTable();
  sharedObject.mainWindow = main;
  const factory: Partial<LogicWindowFactory> = { isWaiting: (window) => window === reserve };
  serveRelays({
    shell: fakeShell([main, workspace, reserve, ...captures]),
    table,
    factory: factory as LogicWindowFactory,
    browsers: { forgetAll: () => {} },
  });
});

const tell = (name: string, ...args: unknown[]) => table.message({ window: workspace, kind: "own" }, name, args);

test.each([
  ["as it is", "sendLogMessage", ["a", "b"], false, [["sendLogMessage", "a", "b"]]],
  ["under another name, and by whom", "forwordMessageToChat", [[1]], false, [["forwordMessageWithItems", [1], 2]]],
  ["to be seen there", "goToContact", ["a"], true, [["goToContact", "a"]]],
  [
    "in two steps",
    "resetCurrentConversation",
    ["7"],
    true,
    [
      ["switchSideBar", "switch_to_messages"],
      ["historyJumpToConversation", "7"],
    ],
  ],
])("a message of another window reaches the main one %s", (_, name, args, isShown, told) => {
  tell(name, ...args);
  expect(main.sent).toEqual(told);
  expect(main.isVisible()).toBe(isShown);
});

test("a changed setting reaches all windows", () => {
  tell("changedSendMsgKey", "2");
  expect([main, workspace, reserve].map(({ sent }) => sent)).toEqual(Array(3).fill([["changedSendMsgKey", "2"]]));
});

test("an address opens in the given window, and nowhere if that was closed", () => {
  const name = "openBlankNewUrlInWorkBench";
  tell(name, undefined, "https://a.example");
  tell(name, workspace.id, "https://b.example");
  workspace.close();
  tell(name, workspace.id, "https://c.example");
  expect([main.sent, workspace.sent]).toEqual([[[name, "https://a.example"]], [[name, "https://b.example"]]]);
});

test("closing the workspace's windows keeps the main window and those in reserve, but no screenshot that is being taken", () => {
  sharedObject.captureWinIds = captures.map(({ id }) => id);
  tell("closeWorkSpaceWin");
  const all = [main, workspace, reserve, ...captures];
  expect(all.map((window) => window.isDestroyed())).toEqual([false, true, false, true, false]);
});
