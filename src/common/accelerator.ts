/** Names of the modifier keys, in the order in which they are written. The command key exists on macOS only. */
const MODIFIERS = {
  Ctrl: ["cmd", "command", "cmdorctrl", "commandorcontrol", "control"],
  Alt: ["option"],
  Shift: [],
  Super: ["meta"],
};

/** The readable form of a key combination: "CmdOrCtrl+Shift+z" becomes "Ctrl+Shift+Z". */
export function acceleratorText(accelerator: string): string {
  const parts = accelerator.split("+").map((part) => part.trim());
  const key = parts.pop() ?? "";
  const modifiers = Object.entries(MODIFIERS)
    .filter(([name, others]) => parts.some((part) => [name.toLowerCase(), ...others].includes(part.toLowerCase())))
    .map(([name]) => name);
  return [...modifiers, key.length === 1 ? key.toUpperCase() : key].join("+");
}
