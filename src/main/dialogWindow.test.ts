import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AskedDialog } from "../bridge/dialog.ts";
import { serveDialogWindow } from "./dialogWindow.ts";
import { type FakeWindow, fakeShell, fakeWindow } from "./fakeShell.ts";
import { createMultiDisplayTool } from "./multiDisplayTool.ts";
import { createRequestTable, type RequestTable } from "./requestTable.ts";

let windows: FakeWindow[];
let login: FakeWindow;
let chat: FakeWindow;
let table: RequestTable;

beforeEach(() => {
  vi.useFakeTimers();
  [login, chat] = [fakeWindow(1), fakeWindow(2)];
  windows = [login, chat];
  table = createRequestTable();
  const shell = fakeShell(windows);
  serveDialogWindow({ shell, table, displays: createMultiDisplayTool(shell) });
});
afterEach(() => vi.useRealTimers());

const ask = (asker: FakeWindow, message: string, more?: Partial<AskedDialog>) =>
  table.request(
    { window: asker, kind: "own" },
    "show_dialog_win",
    [
      {
        options: { message, isExpected: true, ...more },
        answer: { name: `answer ${message}`, type: "IPC_FUNCTION_TYPE" },
      },
    ],
    "answered",
  );
const dialogWindow = () => windows.findLast((window) => window !== login && window !== chat)!;
const onShow = () => (dialogWindow().sent.at(-1) as [string, number, { message: string }])[2].message;

test("a question closes with the window that asked it, and the next one follows after a pause", async () => {
  await ask(chat, "first");
  await ask(chat, "second");
  await ask(login, "third");
  chat.destroy();
  expect(onShow()).toBe("first");
  await vi.advanceTimersByTimeAsync(1000);
  expect(onShow()).toBe("third");
});

test("withdrawn questions get no answer", async () => {
  await ask(login, "first");
  await ask(chat, "second");
  await table.request({ window: login, kind: "own" }, "hide_all_dialog_wins", [], "answered");
  await vi.advanceTimersByTimeAsync(1000);
  expect([login.sent, chat.sent]).toEqual([[["answer first", undefined]], [["answer second", undefined]]]);
  expect(onShow()).toBe("first");
});

test("a dialog that nobody expects gets no keys while another program has them", async () => {
  const shown: string[] = [];
  await ask(login, "first");
  Object.assign(dialogWindow(), { show: () => shown.push("with keys"), showInactive: () => shown.push("without") });
  for (const isExpected of [false, true]) {
    await table.request({ window: login, kind: "own" }, "hide_all_dialog_wins", [], "answered");
    await ask(login, "next", { isExpected });
    await vi.advanceTimersByTimeAsync(1000);
    const [, id] = dialogWindow().sent.at(-1) as [string, number];
    table.message({ window: dialogWindow(), kind: "own" }, "dialogWinDrawn", [id, { width: 400, height: 160 }]);
  }
  expect(shown).toEqual(["without", "with keys"]);
});

test("a dialog window that crashes answers its question, and the others are still asked", async () => {
  await ask(login, "first");
  await ask(login, "second");
  const broken = dialogWindow();
  broken.happen("page-gone", { reason: "crashed" });
  expect(login.sent).toEqual([["answer first", { close: true }]]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(dialogWindow()).not.toBe(broken);
  expect(onShow()).toBe("second");
});
