import { ipcSend } from "../../bridge/pageHelpers.ts";

const SIGNS = ["pointermove", "pointerdown", "keydown"] as const;

/** Tells the host once that somebody uses the window. A window that opens below a resting pointer does not count. */
export function tellFirstUse(): void {
  const notice = (event: PointerEvent | KeyboardEvent) => {
    const isPointer = event instanceof PointerEvent;
    if (isPointer && event.type === "pointermove" && !event.movementX && !event.movementY) return;
    for (const sign of SIGNS) removeEventListener(sign, notice);
    ipcSend("windowUsed");
  };
  for (const sign of SIGNS) addEventListener(sign, notice);
}
