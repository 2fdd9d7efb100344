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

/** Combinations that people use everywhere, for copying, undoing or sending. */
const RESERVED = ["Control", "Meta"].flatMap((name) =>
  ["C", "V", "X", "Z", "Shift+Z", "A", "Enter"].map((key) => `${name}+${key}`),
);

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
export function pressedHotKey({ key, ctrlKey, altKey, shiftKey, metaKey }: KeyboardEvent): string | undefined {
  const held = [ctrlKey && "Control", altKey && "Alt", shiftKey && "Shift", metaKey && "Meta"].filter(Boolean);
  return held.length === 0 || NO_KEYS.has(key) ? undefined : formatHotKey([...held, key].join("+"));
}

export const isReservedHotKey = (combination: string): boolean => RESERVED.includes(formatHotKey(combination));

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
