/*
 * Runs HotKeys against a hand-made display client and checks which keys are let go when the
 * keyboard mapping changes. The client answers requests at once, keeps the listener that HotKeys
 * registers and records each keycode that is ungrabbed, so the test plays the display by calling
 * that listener.
 */
import { expect, test, vi } from "vitest";
import type { XDisplay } from "x11";
import { HotKeys } from "./hotKeys.ts";
import { connectToDisplay } from "./xConnection.ts";

vi.mock("./xConnection.ts", async (original) => ({ ...(await original<object>()), connectToDisplay: vi.fn() }));

const MAPPING_CHANGED = 34;
const [FIRST, A, Q] = [10, 38, 24];

test("a changed keyboard layout does not release a shortcut whose key stays at its place", async () => {
  let tell = (_event: object) => {};
  let letters = { [A]: "a", [Q]: "q" };
  const freed: number[] = [];
  const client = {
    on: (_name: string, listener: typeof tell) => {
      tell = listener;
    },
    require: (_name: string, reply: (error: Error) => void) => reply(new Error("This display has no extensions")),
    GetKeyboardMapping: (first: number, count: number, reply: (error: unknown, symbols: number[][]) => void) =>
      reply(
        undefined,
        Array.from({ length: count }, (_, at) => [letters[first + at]?.charCodeAt(0) ?? 0]),
      ),
    GrabKey: (...args: unknown[]) => (args.at(-1) as () => void)(),
    QueryPointer: (_root: number, reply: () => void) => reply(),
    UngrabKey: (_root: number, keycode: number) => freed.push(keycode),
  };
  const display = { client, screen: [{ root: 1 }], min_keycode: FIRST, max_keycode: 60 };
  vi.mocked(connectToDisplay).mockResolvedValue(display as unknown as XDisplay);
  const pressed = vi.fn();
  const keys = await HotKeys.connect(pressed);
  expect(await keys.bind("Shift+Alt+A")).toBe(true);

  // resolves after the change of the keyboard was handled, because changes run one after the other
  const isFollowed = () => keys.release("F5");
  tell({ type: MAPPING_CHANGED });
  await isFollowed();
  expect(freed).toEqual([]);

  // The letters swap keys: A moves from keycode 38 to 24, so the grab at 38 must go and the
  // shortcut must work at 24.
  letters = { [A]: "q", [Q]: "a" };
  tell({ type: MAPPING_CHANGED });
  await isFollowed();
  // Compared as sets, because one shortcut is ungrabbed once for each entry of LOCKS.
  expect(new Set(freed)).toEqual(new Set([A]));
  // A key press with Shift (1) and Alt (8) held, hence 9.
  tell({ type: 2, keycode: Q, buttons: 9, time: 1 });
  expect(pressed.mock.calls).toEqual([["Shift+Alt+A"]]);
});
