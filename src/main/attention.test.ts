/*
 * Drives the handling of new messages through a real request table, with fake windows, a recorded
 * blink state and a pointer that the tests place. `say` sends a page's message in the name of the
 * main window, and `pointAt` stands for the tray reporting the pointer on its icon. Desktop
 * notices are mocked, so a test can see what was shown or withdrawn and call the click handler
 * itself. The handler is served anew for each test, while the shared object outlives it and is put
 * back afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TrayMessage } from "../bridge/attention.ts";
import type { Bounds, Point } from "../bridge/geometry.ts";
import type { HostMessages } from "../bridge/hostMessages.ts";
import type { ConversationId } from "../bridge/ids.ts";
import { createNotices } from "../shell/desktopNotices.ts";
import { serveAttention } from "./attention.ts";
import { type FakeWindow, fakeDisplay, fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

vi.mock("../shell/desktopNotices.ts");

const [CHAT, GROUP] = ["S:1_2", "R:1"] as ConversationId[];
const ICON = { x: 1800, y: 1050, width: 24, height: 24 };
const entry = (conversationId = CHAT!, unreadCount = 1): TrayMessage =>
  ({ conversationId, unreadCount, title: "陈", body: "hello" }) as TrayMessage;

const notices = { show: vi.fn(), withdraw: vi.fn(), withdrawAll: vi.fn() };
const present = vi.fn();
let main: FakeWindow;
let list: FakeWindow;
let isBlinking: boolean;
let pointer: Point;
let pointAt: (icon: Bounds) => void;
let say: <Name extends keyof HostMessages>(name: Name, ...args: HostMessages[Name]) => void;

beforeEach(() => {
  vi.useFakeTimers();
  // Forgets the calls of earlier tests, so that `mock.calls[0]` of `createNotices` belongs to the
  // handler served below.
  vi.clearAllMocks();
  vi.mocked(createNotices).mockReturnValue(notices);
  [main, list] = [fakeWindow(1), fakeWindow(2)];
  main.flashFrame = () => {};
  list.close = vi.fn();
  isBlinking = false;
  const table = createRequestTable();
  say = (name, ...args) => table.message({ window: main, kind: "own" }, name, args);
  serveAttention({
    table,
    mainWindow: main,
    presentMainWindow: present,
    tray: {
      blink: (on) => {
        isBlinking = on;
      },
      onPointer: (listener) => {
        pointAt = listener;
      },
    },
    shell: { getCursorScreenPoint: async () => pointer, getPrimaryDisplay: () => fakeDisplay() },
    windows: {
      showTrayMessageWin: async () => {
        sharedObject.trayMessageWin = list;
      },
    },
  });
});
afterEach(() => {
  // A list window left here would get the updates of the next test.
  Object.assign(sharedObject, { trayMessageWin: undefined, isOpenTrayWin: false });
  vi.useRealTimers();
});

test("the icon blinks until somebody uses the window or has read everything in another client", () => {
  say("addTrayMessage", entry());
  say("addTrayMessage", entry(GROUP));
  expect(isBlinking).toBe(true);
  main.happen("focus");
  expect(isBlinking).toBe(false);

  // The focus has emptied the list of waiting chats, so both have to be entered again. An entry
  // without a title then takes out one chat: the icon goes on blinking while `GROUP` waits and
  // stops when none is left.
  say("addTrayMessage", entry());
  say("addTrayMessage", entry(GROUP));
  say("addTrayMessage", { conversationId: CHAT!, unreadCount: 0 });
  expect(isBlinking).toBe(true);
  say("addTrayMessage", { conversationId: GROUP!, unreadCount: 0 });
  expect(isBlinking).toBe(false);
  expect(notices.withdraw.mock.calls).toEqual([[CHAT], [GROUP]]);

  main.isFocused = () => true; // nobody is at the machine: the focus does not change when they come back
  say("addTrayMessage", entry());
  expect(isBlinking).toBe(false);
});

test("a click on a notification opens its chat", () => {
  say("pushNotification", { title: "陈", body: "hello", silent: true }, CHAT!);
  expect(notices.show).toHaveBeenCalledWith(CHAT, { title: "陈", text: "hello" });
  // The second argument of `createNotices` is what runs on a click.
  vi.mocked(createNotices).mock.calls[0]![1](CHAT);
  expect(present).toHaveBeenCalledOnce();
  expect(main.sent).toContainEqual(["notificationJumpToConversation", CHAT]);
});

test("the pointer on the tray icon opens the list of unread chats, which closes when it has left both", async () => {
  pointAt(ICON);
  expect(sharedObject.trayMessageWin).toBeUndefined();
  say("addTrayMessage", entry());
  say("addTrayMessage", entry(GROUP));
  say("addTrayMessage", entry(CHAT, 2));
  pointAt(ICON);
  expect(sharedObject.trayMessageWin).toBe(list);
  // An entry is deleted before it is set, which moves its chat to the end: the order was `GROUP`,
  // `CHAT` and becomes `CHAT`, `GROUP`.
  say("addTrayMessage", entry(GROUP, 3));
  expect(list.sent.at(-1)).toEqual(["updateTrayMessage", [entry(CHAT, 2), entry(GROUP, 3)]]);
  const { x, y, width, height } = list.getBounds();
  // The lower edge of the list, 870 + 180 = 1050, meets the top of the icon.
  expect({ x, y, width, height }).toEqual({ x: 1690, y: 870, width: 220, height: 180 });

  // Inside the list, which reaches from 1690 to 1910 and from 870 to 1050. The asynchronous
  // advance also lets the promised pointer position arrive.
  pointer = { x: 1700, y: 900 };
  await vi.advanceTimersByTimeAsync(500);
  expect(list.close).not.toHaveBeenCalled();
  pointer = { x: 10, y: 10 };
  pointAt(ICON);
  await vi.advanceTimersByTimeAsync(500);
  expect(list.close).toHaveBeenCalledOnce();
});
