/*
 * Runs the generated script text against a stubbed `addEventListener`, then passes made-up key
 * events to the `keydown` listener it registered and checks whether `preventDefault` was called.
 */
import { afterEach, expect, test, vi } from "vitest";
import { browserKeysOffBy } from "./pageGuard.ts";

afterEach(() => vi.unstubAllGlobals());

const [CONTROL, SHIFT] = [{ ctrlKey: true }, { shiftKey: true }];

// The Russian rows differ only by `keyCode`: 80 gives "p", which is turned off with Ctrl, while 67
// gives "c", which is left to the browser.
test.each<[string, Partial<KeyboardEvent>, boolean]>([
  ["Ctrl+=", { ...CONTROL, key: "=", keyCode: 187 }, true],
  ["Ctrl and + where that needs Shift", { ...CONTROL, ...SHIFT, key: "+", keyCode: 187 }, true],
  ["Ctrl+Shift+-", { ...CONTROL, ...SHIFT, key: "_", keyCode: 189 }, true],
  ["Ctrl+P on a Russian keyboard", { ...CONTROL, key: "з", keyCode: 80 }, true],
  ["Ctrl+C on a Russian keyboard", { ...CONTROL, key: "с", keyCode: 67 }, false],
  ["Ctrl+Insert, which copies", { ...CONTROL, key: "Insert", keyCode: 45 }, false],
  ["a letter", { key: "p", keyCode: 80 }, false],
  ["F5", { key: "F5", keyCode: 116 }, true],
])("whether pages keep a key from the browser: %s", (_, event, isTaken) => {
  const listeners: Record<string, (event: object) => void> = {};
  vi.stubGlobal("addEventListener", (name: string, listener: () => void) => {
    listeners[name] = listener;
  });
  // `new Function` runs the text in the global scope, where it finds the stub.
  new Function(browserKeysOffBy("(event) => event.preventDefault()"))();
  const preventDefault = vi.fn();
  listeners.keydown?.({ ...event, preventDefault });
  expect(preventDefault).toHaveBeenCalledTimes(Number(isTaken));
});
