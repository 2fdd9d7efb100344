import type { XDisplay } from "x11";
import { ask } from "./xConnection.ts";

/** Caps lock and num lock count as modifiers, though nobody means them. */
export const LOCKS = [0, 2, 16, 18];
const MODIFIERS: Record<string, number> = { Shift: 1, Ctrl: 4, Alt: 8, Super: 64 };
const EVERY_MODIFIER = 1 + 4 + 8 + 64;

const FIRST_FUNCTION_KEY = 0xffbe;

/** Keys without a letter, as pages name them; those of the number block do the same. */
const NAMES = new Map([
  [0xff08, "Backspace"],
  [0xff09, "Tab"],
  [0xff0d, "Enter"],
  [0xff13, "Pause"],
  [0xff1b, "Escape"],
  [0xff50, "Home"],
  [0xff51, "ArrowLeft"],
  [0xff52, "ArrowUp"],
  [0xff53, "ArrowRight"],
  [0xff54, "ArrowDown"],
  [0xff55, "PageUp"],
  [0xff56, "PageDown"],
  [0xff57, "End"],
  [0xff61, "PrintScreen"],
  [0xff63, "Insert"],
  [0xff8d, "Enter"],
  [0xff95, "Home"],
  [0xff96, "ArrowLeft"],
  [0xff97, "ArrowUp"],
  [0xff98, "ArrowRight"],
  [0xff99, "ArrowDown"],
  [0xff9c, "End"],
  [0xffff, "Delete"],
  ...Array.from({ length: 24 }, (_, at): [number, string] => [FIRST_FUNCTION_KEY + at, `F${at + 1}`]),
]);

/** What accelerators call some of them. */
const ALIASES: Record<string, string> = {
  Left: "ArrowLeft",
  Up: "ArrowUp",
  Right: "ArrowRight",
  Down: "ArrowDown",
  Space: " ",
  Plus: "+",
};

/** Where letters and digits lie on most keyboards: those of some languages have none of them. */
const USUAL_PLACES = [
  [10, "1234567890"],
  [24, "qwertyuiop"],
  [38, "asdfghjkl"],
  [52, "zxcvbnm"],
] as const;

export interface Keyboard {
  /** "q", "ArrowLeft": what the key means when nothing else is held. Empty for keys that pages do not know. */
  nameOf(keycode: number): string;
  /** Nothing when this keyboard has no such key. */
  codeOf(key: string): number | undefined;
}

export async function readKeyboard({ client, min_keycode: first, max_keycode: last }: XDisplay): Promise<Keyboard> {
  const symbols = await ask<number[][]>((reply) => client.GetKeyboardMapping(first, last - first + 1, reply));
  const names = symbols.map((levels) => levels.map(nameOfSymbol));
  const plain = names.map(([name = ""]) => name);

  return {
    nameOf: (keycode) => plain[keycode - first] ?? "",
    codeOf(key) {
      const name = ALIASES[key] ?? (key.length === 1 ? key.toLowerCase() : key);
      const at = plain.includes(name) ? plain.indexOf(name) : names.findIndex((levels) => levels.includes(name));
      return at < 0 ? placeOfLatin(name) : at + first;
    },
  };
}

/** "Alt+Shift+S": the modifiers as the display counts them, and the key. */
export function readChord(accelerator: string): { modifiers: number; key: string } {
  const names = accelerator.split("+");
  const key = names.pop() || "+";
  return { modifiers: names.reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0), key };
}

/** Of all that was held with a key: neither locks nor buttons, nor which of several layouts is in use. */
export const heldModifiers = (state: number): number => state & EVERY_MODIFIER;

/** Latin letters are their own symbols; others are marked as Unicode. */
function nameOfSymbol(symbol: number): string {
  if (symbol >= 0x20 && symbol < 0x100) return String.fromCharCode(symbol);
  if (symbol >= 0x1000000 && symbol <= 0x110ffff) return String.fromCodePoint(symbol - 0x1000000);
  return NAMES.get(symbol) ?? "";
}

/** For keyboards that have letters of another script. */
export function placeOfLatin(name: string): number | undefined {
  const row = name && USUAL_PLACES.find(([, keys]) => keys.includes(name));
  return row ? row[0] + row[1].indexOf(name) : undefined;
}
