import { expect, test, vi } from "vitest";
import { type FakeWindow, fakeShell, fakeWindow } from "./fakeShell.ts";
import { followGoingOn } from "./goingOn.ts";
import { createRequestTable } from "./requestTable.ts";

test("whoever turns to a third window just before a chooser has the keys goes on writing there, uncovered", async () => {
  const [chat, picture, chooser] = [fakeWindow(1), fakeWindow(2), fakeWindow(3, false)];
  const table = createRequestTable();
  const answers = (window: FakeWindow, isWriting: boolean) => {
    window.send = (name, ...[question]) => {
      if (name === "askWriting") table.message({ window, kind: "own" }, "isWriting", [question, isWriting]);
    };
  };
  answers(chat, true);
  answers(picture, false);
  chat.focus = vi.fn();
  chooser.isFocused = () => true;
  chooser.setAlwaysOnTop(true);
  // The host has not heard yet that the chat has the keys.
  const goingOn = followGoingOn({ ...fakeShell([chat, picture, chooser]), focusedWindow: () => picture }, table);

  goingOn.noteRequest();
  await goingOn.show(chooser);
  expect(chooser.isVisible()).toBe(true);
  expect(chat.focus).not.toHaveBeenCalled();
  chooser.happen("focus");
  await vi.waitFor(() => expect(chat.focus).toHaveBeenCalled());
  expect(chooser.isAlwaysOnTop()).toBe(false);
  chooser.happen("focus");
  expect(chooser.isAlwaysOnTop()).toBe(true);
});
