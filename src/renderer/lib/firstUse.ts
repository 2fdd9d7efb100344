import { ipcSend } from "../../bridge/pageHelpers.ts";

const SIGNS = ["pointermove", "keydown"] as const;

/** Tells the host once that somebody is there. A window that opens below a resting pointer is no sign of it. */
export function tellFirstUse(): void {
  const notice = (event: PointerEvent | KeyboardEvent) => {
    if (event instanceof PointerEvent && !event.movementX && !event.movementY) return;
    for (const sign of SIGNS) removeEventListener(sign, notice);
    ipcSend("windowUsed");
  };
  for (const sign of SIGNS) addEventListener(sign, notice);
}
