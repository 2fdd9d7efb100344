import { isMac } from "./platform.ts";
import { t } from "./translator.ts";

const MODIFIERS: [names: RegExp, word: string, sign: string][] = [
  [/^(?:option|alt)$/i, "Alt", "⌥"],
  [/^(?:cmd|command|meta)$/i, "Meta", "⌘"],
  [/^(?:ctrl|control)$/i, "Ctrl", "⌃"],
  [/^shift$/i, "Shift", "⇧"],
];

/** A key combination of the settings, as this system writes it. */
export function getHotKeysDisplay(combination = ""): string {
  const keys = combination.split("+").map((key) => {
    const [, word = key, sign = key] = MODIFIERS.find(([names]) => names.test(key)) ?? [];
    return isMac() ? sign : word;
  });
  return isMac() ? `(${keys.join("") || t("无")})` : keys.join("+") || t("无");
}
