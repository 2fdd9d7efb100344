import { commandKey } from "./keyboard.ts";
import { isMac } from "./platform.ts";
import { t } from "./translator.ts";

/** In the order in which they are written. */
const MODIFIERS: [names: RegExp, name: string, word: string, sign: string][] = [
  [/^(?:cmd|command|meta)$/i, "Meta", "Meta", "⌘"],
  [/^(?:ctrl|control)$/i, "Control", "Ctrl", "⌃"],
  [/^shift$/i, "Shift", "Shift", "⇧"],
  [/^(?:option|alt)$/i, "Alt", "Alt", "⌥"],
];
const NO_KEYS = new Set(["Shift", "Meta", "Alt", "Command", "Control", "Option", "Unidentified"]);

/** Keys that people use everywhere together with Control, for copying, undoing or sending. */
const USUAL = ["C", "V", "X", "Z", "Shift+Z", "A", "Enter"];
/** Those of the client's own windows. */
const OWN = ["Q", "W", ",", "N", "F", "Tab", "Shift+Tab", "Shift+T"];
/** Those of the chat page. Alt+S is free, because there it does the same as the hot key that has it at first. */
const OF_CHATS = ["Alt+Home", "Alt+End", "Alt+H", "Alt+D", "Alt+C"];
const RESERVED = [
  ...["Control", "Meta"].flatMap((name) => [...USUAL, ...OWN].map((key) => `${name}+${key}`)),
  ...OF_CHATS,
];
/** Shift and a key that writes or removes something. In no program could people type that any more. */
const WRITING = /^Shift\+(?:.|Space|Enter|Tab|Backspace|Delete|Insert|Dead)$/u;

/** Brings a combination into one common spelling. */
export function formatHotKey(combination: string): string {
  const parts = combination.split("+");
  const modifiers = MODIFIERS.flatMap(([names, name]) => (parts.some((part) => names.test(part)) ? name : []));
  const keys = parts.filter((part) => !MODIFIERS.some(([names]) => names.test(part))).map(keyName);
  return [...modifiers, ...keys].join("+");
}

function keyName(key: string): string {
  if (key === " " || key === "Process") return "Space";
  return /^[a-z]$/.test(key) ? key.toUpperCase() : key.replace(/^Arrow/, "");
}

/** The pressed combination. Nothing while only modifiers are held. */
export function pressedHotKey(event: KeyboardEvent): string | undefined {
  const { ctrlKey, altKey, shiftKey, metaKey } = event;
  const key = commandKey(event);
  const held = [ctrlKey && "Control", altKey && "Alt", shiftKey && "Shift", metaKey && "Meta"].filter(Boolean);
  return held.length === 0 || NO_KEYS.has(key) ? undefined : formatHotKey([...held, key].join("+"));
}

export function isReservedHotKey(combination: string): boolean {
  const keys = formatHotKey(combination);
  return RESERVED.includes(keys) || WRITING.test(keys);
}

/** A key combination of the settings, as this system writes it. */
export function getHotKeysDisplay(combination = ""): string {
  if (!combination) return t("无");
  const keys = formatHotKey(combination)
    .split("+")
    .map((key) => {
      const [, , word = key, sign = key] = MODIFIERS.find(([names]) => names.test(key)) ?? [];
      return isMac() ? sign : word;
    });
  return keys.join(isMac() ? "" : "+");
}
