import type { XDisplay } from "x11";
import { ask } from "./xConnection.ts";

/**
 * All combinations of Caps Lock and Num Lock. The display treats them as modifiers, so each hot key is bound once for
 * every combination.
 */
export const LOCKS = [0, 2, 16, 18];
const MODIFIERS: Record<string, number> = { Shift: 1, Ctrl: 4, Alt: 8, Super: 64 };
const EVERY_MODIFIER = 1 + 4 + 8 + 64;

const FIRST_FUNCTION_KEY = 0xffbe;

/** Names of keys without a letter, as in pages. Keys of the number block have the same names. */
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

/** Other names that accelerators use for some keys. */
const ALIASES: Record<string, string> = {
  Left: "ArrowLeft",
  Up: "ArrowUp",
  Right: "ArrowRight",
  Down: "ArrowDown",
  Space: " ",
  Plus: "+",
};

/**
 * Where letters and digits are on most keyboards. Keyboards of some languages have no Latin letters, and then these
 * keys are used.
 */
const USUAL_PLACES = [
  [10, "1234567890"],
  [24, "qwertyuiop"],
  [38, "asdfghjkl"],
  [52, "zxcvbnm"],
] as const;

export interface Keyboard {
  /** The key's name in pages without modifiers, such as "q" or "ArrowLeft". Empty if pages do not know the key. */
  nameOf(keycode: number): string;
  /** The code of the key with this name, or nothing if the keyboard has none. */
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

/** Splits an accelerator such as "Alt+Shift+S" into the key and the display's number for the modifiers. */
export function readChord(accelerator: string): { modifiers: number; key: string } {
  const names = accelerator.split("+");
  const key = names.pop() || "+";
  return { modifiers: names.reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0), key };
}

/** Only the modifiers of an event's state, without Caps Lock, Num Lock, pointer buttons and keyboard layout. */
export const heldModifiers = (state: number): number => state & EVERY_MODIFIER;

/**
 * The name of a symbol. Latin letters have their character code as symbol; other letters have a Unicode code with a
 * mark.
 */
function nameOfSymbol(symbol: number): string {
  if (symbol >= 0x20 && symbol < 0x100) return String.fromCharCode(symbol);
  if (symbol >= 0x1000000 && symbol <= 0x110ffff) return String.fromCodePoint(symbol - 0x1000000);
  return NAMES.get(symbol) ?? "";
}

/** The usual place of a Latin letter or digit, for keyboards without Latin letters. */
export function placeOfLatin(name: string): number | undefined {
  const row = name && USUAL_PLACES.find(([, keys]) => keys.includes(name));
  return row ? row[0] + row[1].indexOf(name) : undefined;
}
