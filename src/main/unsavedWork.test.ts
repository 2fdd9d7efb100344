/*
 * Runs the questions before quitting against two fake windows, which report unsaved content in
 * each row that expects a question. A row changes the surroundings, queues the answers in the
 * order of the questions and names the verdict. The number of questions must equal the number of
 * queued answers, which shows what was skipped.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { DialogResult } from "../bridge/dialog.ts";
import type { UnsavedPage } from "../shell/types.ts";
import { type FakeWindow, fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";
import { serveUnsavedWork } from "./unsavedWork.ts";

let windows: FakeWindow[];
let pages: UnsavedPage[];
let answers: (DialogResult | undefined)[];
let callWindow: FakeWindow | undefined;
let sendingWindow: FakeWindow | undefined;
/**
 * Hands out the answers in turn; undefined is what a window that closed during its question gives.
 */
const ask = vi.fn(async () => answers.shift());

function serve() {
  const table = createRequestTable();
  const work = { callWindow: () => callWindow, sendingWindow: async () => sendingWindow };
  const mayLeave = serveUnsavedWork(table, ask, { unsaved: async () => pages }, work);
  const tell = (window: FakeWindow, has: boolean) => table.message({ window, kind: "own" }, "hasUnsaved", [has]);
  return { mayLeave, tell };
}

beforeEach(() => {
  windows = [fakeWindow(1), fakeWindow(2)];
  pages = [];
  callWindow = undefined;
  sendingWindow = undefined;
  ask.mockClear();
});

const [discard, stay] = [{ index: 0 }, { index: 1 }];

test.each([
  ["nothing to lose", () => {}, [], true],
  ["one who agrees for each window", () => {}, [discard, discard], true],
  ["one who goes on writing in the second", () => {}, [discard, stay], false],
  ["one who closes the question", () => {}, [{ close: true as const }], false],
  ["a window that closes during its question", () => {}, [undefined, discard], true],
  ["a window that hangs", () => Object.assign(windows[0]!, { hangs: true }), [discard], true],
  ["a window that has closed", () => windows[0]!.destroy(), [discard], true],
  [
    "a web page that has something to lose too",
    () => pages.push({ window: windows[1]!, title: "Order" }),
    [discard, discard, stay],
    false,
  ],
  [
    "a call that goes on",
    () => {
      callWindow = windows[1];
    },
    [stay],
    false,
  ],
  [
    "a call that ends during its question",
    () => {
      // Without an answer a call counts as not agreed, whereas a window with unsaved content that
      // closes lets quitting go on.
      callWindow = windows[1];
    },
    [undefined],
    false,
  ],
  [
    "a file that is still being sent",
    () => {
      sendingWindow = windows[0];
    },
    [stay],
    false,
  ],
  ["a page that was loaded anew", () => windows[0]!.happen("dom-ready"), [discard], true],
])("quitting with %s", async (_, happens, given, expected) => {
  const { mayLeave, tell } = serve();
  // Telling comes before the change, because a window's "dom-ready" is followed only from its
  // first report on.
  for (const window of windows) tell(window, given.length > 0);
  happens();
  answers = [...given];
  // Two requests at once must share one round of questions; a second round would ask more often
  // than there are answers.
  expect(await Promise.all([mayLeave(), mayLeave()])).toEqual([expected, expected]);
  expect(ask).toHaveBeenCalledTimes(given.length);
});
