/** Our names of the modifiers, from the first written to the last. The command key is for macOS alone. */
const MODIFIERS = {
  Ctrl: ["cmd", "command", "cmdorctrl", "commandorcontrol", "control"],
  Alt: ["option"],
  Shift: [],
  Super: ["meta"],
};

/** "CmdOrCtrl+Shift+z" and the like as people read it: "Ctrl+Shift+Z". */
export function acceleratorText(accelerator: string): string {
  const parts = accelerator.split("+").map((part) => part.trim());
  const key = parts.pop() ?? "";
  const modifiers = Object.entries(MODIFIERS)
    .filter(([name, others]) => parts.some((part) => [name.toLowerCase(), ...others].includes(part.toLowerCase())))
    .map(([name]) => name);
  return [...modifiers, key.length === 1 ? key.toUpperCase() : key].join("+");
}
