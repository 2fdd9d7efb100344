import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { Shell } from "../shell/types.ts";
import { type FakeWindow, fakeShell, fakeWindow } from "./fakeShell.ts";
import { createRequestTable, type RequestTable } from "./requestTable.ts";
import { serveScreenshots } from "./screenshots.ts";

vi.mock("node:timers/promises", () => ({ setTimeout: () => new Promise((resolve) => setImmediate(resolve)) }));

const FAULT = "截图失败，请重试";
const picture = Uint8Array.of(1, 2, 3);
let folder: string;
let chat: FakeWindow;
let windows: FakeWindow[];
let shell: Shell;
let table: RequestTable;
/** What Escape does in all programs, while it is taken. */
let isWriting: boolean;
let pressEscape: (() => void) | undefined;
const takeEscape = (act: () => void) => {
  pressEscape = act;
  return () => {
    pressEscape = undefined;
  };
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "screenshots-"));
  chat = fakeWindow(1);
  windows = [chat];
  shell = fakeShell(windows);
  table = createRequestTable();
  isWriting = false;
  const goingOn = { noteRequest: () => {}, hasGoneOn: async () => isWriting };
  serveScreenshots({ shell, table, folder, log: () => {}, keepsReserve: false, goingOn, takeEscape });
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const tell = (window: FakeWindow, name: string, ...args: unknown[]) =>
  table.message({ window, kind: "own" }, name, args);
const ask = (window: FakeWindow, name: string, ...args: unknown[]) =>
  table.request({ window, kind: "own" }, name, args, "answered");
const results = () => chat.sent.filter(([name]) => name === "screenShot").map(([, ...result]) => result);

/** Starts a screenshot without the asking window. The picture is taken later, when that window has disappeared. */
async function begin(): Promise<FakeWindow> {
  tell(chat, "SCREENSHOT::START", "withoutWindow");
  expect(chat.isVisible()).toBe(false);
  const window = windows.at(-1)!;
  await vi.waitFor(() => expect(window.sent.at(-1)?.[0]).toBe("SCREENSHOT::OPEN_Linux"));
  tell(window, "SCREENSHOT::READY");
  await vi.waitFor(() => expect(window.isVisible() || window.isDestroyed()).toBe(true));
  return window;
}

test("a screenshot that comes when somebody writes again ends before it covers anything", async () => {
  isWriting = true;
  const window = await begin();
  expect(window.isVisible()).toBe(false);
  expect(results()).toEqual([["", true, undefined]]);
});

test.each<[string, (window: FakeWindow) => unknown, fault?: string]>([
  ["is given up", (window) => tell(window, "SCREENSHOT::CLOSE"), undefined],
  ["is closed by the desktop", (window) => window.close(), undefined],
  ["cannot show the screen", (window) => tell(window, "SCREENSHOT::CLOSE", "no picture"), FAULT],
  ["loses its page", (window) => window.happen("page-gone", { reason: "crashed" }), FAULT],
  [
    "hangs",
    (window) => {
      window.hangs = true;
    },
    FAULT,
  ],
])("a screenshot that %s has one result, and shows the hidden window again", async (_, end, fault) => {
  const window = await begin();
  end(window);
  await vi.waitFor(() => expect(results()).toEqual([["", true, fault]]));
  tell(window, "SCREENSHOT::CLOSE");
  expect([window.isDestroyed(), chat.isVisible()]).toEqual([true, true]);
  expect(results()).toHaveLength(1);
});

test("windows that stay on top are below a screenshot, and on top again afterwards", async () => {
  const discussion = fakeWindow(7);
  discussion.setAlwaysOnTop(true);
  windows.unshift(discussion);
  const window = await begin();
  expect(discussion.isAlwaysOnTop()).toBe(false);
  tell(window, "SCREENSHOT::CLOSE");
  expect(discussion.isAlwaysOnTop()).toBe(true);
});

test("a screenshot whose page never shows the screen fails, so that the next one can start", async () => {
  const now = vi.spyOn(performance, "now");
  onTestFinished(() => now.mockRestore());
  tell(chat, "SCREENSHOT::START", "usual");
  await vi.waitFor(() => expect(windows.at(-1)!.sent).toHaveLength(1));
  now.mockReturnValue(performance.now() + 15_000);
  await vi.waitFor(() => expect(results()).toEqual([["", false, FAULT]]));
  await begin();
});

test("Escape ends a screenshot from every program, but not while its picture is being saved", async () => {
  const window = await begin();
  expect(pressEscape).toBeDefined();
  window.happen("focus");
  expect(pressEscape).toBeUndefined();
  window.happen("blur"); // another window has taken the keys
  expect(pressEscape).toBeDefined();
  window.happen("focus");

  const dialog = Promise.withResolvers<string[]>();
  shell.dialogs = { ...shell.dialogs, askForFiles: () => dialog.promise };
  const saved = ask(window, "captureImageSave", picture);
  window.happen("blur");
  expect(pressEscape).toBeUndefined();
  dialog.resolve([]);
  await saved;
  window.happen("focus");
  window.happen("blur");
  pressEscape!();
  expect([results(), pressEscape]).toEqual([[["", true, undefined]], undefined]);
});

test("a picture that is saved under a name without an ending gets one, and replaces no other", async () => {
  writeFileSync(join(folder, "截图12.30.png"), "another");
  for (const name of ["截图12.30", "out", "b.PNG"]) {
    const window = await begin();
    shell.dialogs = { ...shell.dialogs, askForFiles: async () => [join(folder, name)] };
    expect(await ask(window, "captureImageSave", picture)).toBe(true);
  }
  expect(readdirSync(folder).sort()).toEqual(["b.PNG", "out.png", "截图12.30(1).png", "截图12.30.png"]);
});

test("if the screen cannot be read, no editor opens", async () => {
  const open = shell.openWindow;
  shell.openWindow = (options) =>
    Object.assign(open(options), { holdScreen: () => Promise.reject(new Error("The display gives none")) });
  tell(chat, "SCREENSHOT::START", "usual");
  await vi.waitFor(() => expect(results()).toEqual([["", false, FAULT]]));
  expect(windows.map((window) => window.isVisible())).toEqual([true, false]);
});

test("a second request during a screenshot fails at once, and the first one continues", async () => {
  const window = await begin();
  const other = fakeWindow(9);
  tell(other, "SCREENSHOT::START", "withoutWindow");
  tell(chat, "SCREENSHOT::START", "usual");
  expect(other.sent).toEqual([["screenShot", "", false]]);
  expect(other.isVisible()).toBe(true);
  await ask(window, "captureImageCheckDataBuffer", picture);
  expect(results()).toEqual([[join(folder, readdirSync(folder)[0]!), true, undefined]]);
});

test("the window that asked has the keys again while the picture is still being made, and knows where it belongs", async () => {
  chat.isFocused = () => true;
  chat.focus = vi.fn(() => expect(chat.sent.at(-1)).toEqual(["screenshotChosen"]));
  tell(chat, "SCREENSHOT::START", "usual");
  const window = windows.at(-1)!;
  await vi.waitFor(() => expect(window.sent.at(-1)?.[0]).toBe("SCREENSHOT::OPEN_Linux"));
  window.show();
  tell(window, "SCREENSHOT::CHOSEN");
  expect(chat.focus).toHaveBeenCalledOnce();
  expect(results()).toEqual([]);
  expect(await ask(window, "captureImageCheckDataBuffer", picture)).toBe(true);
  expect(results()).toHaveLength(1);
});

test("if a picture cannot be stored, the screenshot stays open", async () => {
  const window = await begin();
  rmSync(folder, { recursive: true });
  writeFileSync(folder, "in the way");
  expect(await ask(window, "captureImageCheckDataBuffer", picture)).toBe(false);
  const asked = vi.fn(async () => [join(folder, "here.png")]);
  shell.dialogs = { ...shell.dialogs, askForFiles: asked };
  expect(await ask(window, "captureImageSave", picture)).toBe(false);
  expect([window.isVisible(), results()]).toEqual([true, []]);

  asked.mockResolvedValueOnce([]); // the person cancels the dialog
  expect(await ask(window, "captureImageSave", picture)).toBe(true);
  expect([window.isVisible(), results()]).toEqual([true, []]);

  rmSync(folder);
  expect(await ask(window, "captureImageCheckDataBuffer", picture)).toBe(true);
  expect(readdirSync(folder).map((name) => [...readFileSync(join(folder, name))])).toEqual([[1, 2, 3]]);
  expect(results()).toHaveLength(1);
});
