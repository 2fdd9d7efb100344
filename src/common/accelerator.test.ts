import { expect, test } from "vitest";
import { acceleratorText } from "./accelerator.ts";

test.each([
  ["Cmd+,", "Ctrl+,"],
  ["CmdOrCtrl+Shift+z", "Ctrl+Shift+Z"],
  ["shift+alt+A", "Alt+Shift+A"],
  ["Control+Plus", "Ctrl+Plus"],
  ["F5", "F5"],
])("%s is converted into %s", (accelerator, text) => {
  expect(acceleratorText(accelerator)).toBe(text);
});
