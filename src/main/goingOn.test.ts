import { expect, test, vi } from "vitest";
import { type FakeWindow, fakeShell, fakeWindow } from "./fakeShell.ts";
import { followGoingOn } from "./goingOn.ts";
import { createRequestTable } from "./requestTable.ts";

/** A chooser opens that was asked for in the window of a picture. `isWriting` answers for the chat in the main window. */
async function choose(isWriting: (pauseMs: number) => boolean) {
  const [chat, picture, chooser] = [fakeWindow(1), fakeWindow(2), fakeWindow(3, false)];
  const table = createRequestTable();
  const answers = (window: FakeWindow, isWriting: (pauseMs: number) => boolean) => {
    window.send = (name, ...[question, , pauseMs]) => {
      if (name !== "askWriting") return;
      table.message({ window, kind: "own" }, "isWriting", [question, isWriting(Number(pauseMs))]);
    };
  };
  answers(chat, isWriting);
  answers(picture, () => false);
  chat.focus = vi.fn();
  chooser.isFocused = () => true;
  chooser.setAlwaysOnTop(true);
  // The host hears late that the chat has the keys.
  const goingOn = followGoingOn({ ...fakeShell([chat, picture, chooser]), focusedWindow: () => picture }, table);
  goingOn.noteRequest();
  await goingOn.show(chooser);
  expect(chooser.isVisible()).toBe(true);
  chooser.happen("focus");
  return { chat, chooser };
}

test("whoever turns to a third window just before a chooser has the keys goes on writing there, uncovered", async () => {
  const { chat, chooser } = await choose(() => true);
  await vi.waitFor(() => expect(chat.focus).toHaveBeenCalled());
  expect(chooser.isAlwaysOnTop()).toBe(false);
  chooser.happen("focus");
  expect(chooser.isAlwaysOnTop()).toBe(true);
});

test("whoever has written in another window just before they asked gets the chooser with the keys", async () => {
  const { chat, chooser } = await choose((pauseMs) => pauseMs > 0);
  await new Promise((resolve) => setTimeout(resolve));
  expect(chat.focus).not.toHaveBeenCalled();
  expect(chooser.isAlwaysOnTop()).toBe(true);
});

test.each(["show", "showLate"] as const)(
  "a window that closes before it says whether somebody writes there does not hold up the next one: %s",
  async (how) => {
    const [rang, call] = [fakeWindow(1), fakeWindow(2, false)];
    const goingOn = followGoingOn({ ...fakeShell([rang, call]), focusedWindow: () => rang }, createRequestTable());
    call.showBehind = vi.fn();
    goingOn.noteRequest();
    goingOn[how](call);
    rang.destroy();
    await vi.waitFor(() => expect(call.isVisible()).toBe(true));
    expect(call.showBehind).not.toHaveBeenCalled();
  },
);
