import { placeOfLatin } from "./keyboard.ts";

/**
 * The symbols of all keys, beginning with the key `first`. Each key has two for the first layout, two for the second,
 * then further ones.
 */
export interface KeySymbols {
  first: number;
  symbols: number[][];
}

/** The active layout (0 or 1), and whether Num Lock is on. */
export interface KeyboardState {
  layout: number;
  hasNumLock: boolean;
}

const [SHIFT, CONTROL, ALT, SUPER, SUPER_RIGHT, ALT_GRAPH] = [0xffe1, 0xffe3, 0xffe9, 0xffeb, 0xffec, 0xfe03];
const [DEAD_CIRCUMFLEX, DEAD_ACUTE] = [0xfe52, 0xfe51];
const NUMBER_BLOCK = 0xffb0;
const FIRST_FUNCTION_KEY = 0xffbe;

/** X symbols of keys without a printed character, by the key code of web pages. */
const NAMED: Record<number, number> = {
  8: 0xff08, // Backspace
  9: 0xff09, // Tab
  12: 0xff0b, // Clear
  13: 0xff0d, // Enter
  16: SHIFT,
  17: CONTROL,
  18: ALT,
  19: 0xff13, // Pause
  20: 0xffe5, // Caps Lock
  27: 0xff1b, // Escape
  32: 0x20,
  33: 0xff55, // Page Up
  34: 0xff56, // Page Down
  35: 0xff57, // End
  36: 0xff50, // Home
  37: 0xff51, // arrows
  38: 0xff52,
  39: 0xff53,
  40: 0xff54,
  44: 0xff61, // Print Screen
  45: 0xff63, // Insert
  46: 0xffff, // Delete
  91: SUPER,
  92: SUPER_RIGHT,
  93: 0xff67, // Menu
  106: 0xffaa, // of the number block
  107: 0xffab,
  109: 0xffad,
  110: 0xffae,
  111: 0xffaf,
  144: 0xff7f, // Num Lock
  145: 0xff14, // Scroll Lock
  225: ALT_GRAPH,
};

/**
 * Keys whose characters differ between layouts but share one key code: first those of the American layout, then those
 * of the German one.
 */
const SIGNS: Record<number, (string | number)[]> = {
  186: [";", "ü"],
  187: ["=", "+"],
  188: [","],
  189: ["-"],
  190: ["."],
  191: ["/", "#"],
  192: ["`", "ö"],
  219: ["[", "ß"],
  220: ["\\", DEAD_CIRCUMFLEX],
  221: ["]", DEAD_ACUTE],
  222: ["'", "ä"],
  226: ["<"],
};

const HELD: readonly number[] = [SHIFT, CONTROL, ALT, SUPER, SUPER_RIGHT, ALT_GRAPH];

/** Whether the key changes the meaning of others while it is held, such as Shift. */
export const isModifier = (keyCode: number): boolean => HELD.includes(NAMED[keyCode] ?? 0);

/** The key of this keyboard for a key code of web pages, or nothing if there is none. */
export function placeOfKey(keyCode: number, keyboard: KeySymbols, state: KeyboardState): number | undefined {
  const wanted = symbolsOf(keyCode, state);
  const plain = keyboard.symbols.map((levels) => levels[2 * state.layout] || levels[0]);
  const found = wanted.map((symbol) => plain.indexOf(symbol)).find((at) => at >= 0);
  if (found !== undefined) return keyboard.first + found;
  const [usual = 0] = wanted;
  const raised = keyboard.symbols.findIndex((levels) => usual !== 0 && levels.includes(usual));
  return raised < 0 ? placeOfLatin(String.fromCharCode(usual)) : keyboard.first + raised;
}

function symbolsOf(keyCode: number, { hasNumLock }: KeyboardState): number[] {
  const named = NAMED[keyCode];
  if (named) return [named];
  if (keyCode >= 48 && keyCode <= 57) return [keyCode]; // digits
  if (keyCode >= 65 && keyCode <= 90) return [keyCode + 32]; // small letters
  if (keyCode >= 96 && keyCode <= 105) return [keyCode - 96 + (hasNumLock ? NUMBER_BLOCK : 48)];
  if (keyCode >= 112 && keyCode <= 135) return [keyCode - 112 + FIRST_FUNCTION_KEY];
  return (SIGNS[keyCode] ?? []).map((sign) => (typeof sign === "string" ? sign.charCodeAt(0) : sign));
}
