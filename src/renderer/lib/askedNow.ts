import type { AskedDialog, DialogOptions } from "../../bridge/dialog.ts";
import { isForInputMethod } from "./keyboard.ts";
import { isWindowAwaited } from "./typingAhead.ts";

const TEXT = "input:not([type=checkbox], [type=radio]), textarea, [contenteditable]";
const MODIFIERS = new Set(["Shift", "CapsLock", "AltGraph"]);
const EDITING = new Set(["Backspace", "Delete", "ArrowLeft", "ArrowRight", "Home", "End"]);

/** Longer than the pause between two words. */
const PAUSE_MS = 500;

/** Whether the last thing that somebody has done in this window was to write or correct a text. */
let hasJustWritten = false;
/** When they have last pressed a key of a text, or clicked. */
let pressedAt = Number.NEGATIVE_INFINITY;
/** Whether they are in a foreign page inside this one, whose keys and clicks are not heard here. */
let isInForeignPage = false;
globalThis.addEventListener?.(
  "keydown",
  (event) => {
    const { key, target, ctrlKey, altKey, metaKey } = event;
    isInForeignPage = false;
    if (MODIFIERS.has(key)) return;
    const isLetter = (key.length === 1 && !ctrlKey && !altKey && !metaKey) || isForInputMethod(event);
    const field = target instanceof Element ? target.closest(TEXT) : null;
    // In the text box Enter ends a message or a line, and the next one follows.
    const goesOn = isLetter || EDITING.has(key) || (key === "Enter" && field?.matches("[contenteditable]") === true);
    hasJustWritten = goesOn && field !== null;
    if (hasJustWritten) pressedAt = event.timeStamp;
  },
  true,
);
globalThis.addEventListener?.(
  "mousedown",
  ({ detail, timeStamp }) => {
    isInForeignPage = false;
    if (detail < 2) pressedAt = timeStamp; // the second click of a double click is meant for the same as the first
  },
  true,
);
for (const type of ["pointerdown", "drop"]) {
  globalThis.addEventListener?.(
    type,
    () => {
      hasJustWritten = false;
    },
    true,
  );
}

/**
 * To be called where a dialog is asked for, before it goes to the window that shows it: only here is known what the
 * person has done last. To write asks for no dialog, so one that opens then comes late, or by itself.
 */
export const askedNow = <Options extends object>(
  options: Options & Pick<DialogOptions, "isExpected">,
): Options & Pick<AskedDialog, "isExpected"> => ({ ...options, isExpected: options.isExpected ?? !hasJustWritten });

/** To be called when something is asked for by a key of the whole desktop, which pages do not hear. */
export function hasAsked(): void {
  hasJustWritten = false;
}

/** To be called when a foreign page inside this one has got the keys. */
export function turnedToForeignPage(): void {
  isInForeignPage = true;
  pressedAt = performance.now();
}

/**
 * For what opens `since` milliseconds after it was asked for: whether the next key is not meant for it, but for a text in
 * this window. What leads to it may have taken a moment before it was asked for, and somebody who writes pauses.
 */
export function isWriting(since: number): boolean {
  const hasText = document.activeElement?.matches(TEXT) === true && !isWindowAwaited();
  if (!hasText && !isInForeignPage) return false;
  return performance.now() - pressedAt < since + (hasJustWritten ? PAUSE_MS : 0);
}
