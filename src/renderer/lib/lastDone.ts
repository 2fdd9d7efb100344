import { WRITING_PAUSE_MS } from "../../common/writingPause.ts";
import { isComposing, isForInputMethod } from "./keyboard.ts";

/*
 * What somebody has done last in this page. What was asked for may come late, or something may open by itself: the next
 * key is not meant for it when they write by then.
 */

const TEXT = "input:not([type=checkbox], [type=radio]), textarea, [contenteditable]";
const MODIFIERS = new Set(["Shift", "CapsLock", "AltGraph"]);
const EDITING = new Set(["Backspace", "Delete", "ArrowLeft", "ArrowRight", "Home", "End"]);

let isText = false;
/** When somebody has last pressed a key of a text, or clicked. */
let pressedAt = Number.NEGATIVE_INFINITY;
/** Whether they are in a foreign page inside this one, whose keys and clicks are not heard here. */
let isInForeignPage = false;

function listen<Name extends keyof GlobalEventHandlersEventMap>(
  name: Name,
  hear: (event: GlobalEventHandlersEventMap[Name]) => void,
): void {
  globalThis.addEventListener?.(name, hear as EventListener, true);
}

listen("keydown", (event) => {
  const { key, target, ctrlKey, altKey, metaKey } = event;
  isInForeignPage = false;
  if (MODIFIERS.has(key)) return;
  const isLetter = !ctrlKey && !altKey && !metaKey && (key.length === 1 || isForInputMethod(event));
  const field = target instanceof Element ? target.closest(TEXT) : null;
  // In the text box Enter ends a message or a line, and the next one follows.
  const goesOn = isLetter || EDITING.has(key) || (key === "Enter" && field?.matches("[contenteditable]") === true);
  isText = goesOn && field !== null;
  if (isText) pressedAt = event.timeStamp;
});
listen("mousedown", ({ detail, timeStamp }) => {
  isInForeignPage = false;
  if (detail < 2) pressedAt = timeStamp; // the second click of a double click is meant for the same as the first
});
for (const name of ["pointerdown", "drop"] as const) listen(name, hasAsked);

/** Whether the last thing that somebody has done in this window was to write or correct a text. */
export const hasJustWritten = (): boolean => isText;

/**
 * To be called too when something is asked for by a key of the whole desktop, which pages do not hear, and when the last
 * letters were meant for another window.
 */
export function hasAsked(): void {
  isText = false;
  pressedAt = Number.NEGATIVE_INFINITY;
}

/** To be called when somebody has clicked into a foreign page inside this one. */
export function turnedToForeignPage(): void {
  isText = false;
  isInForeignPage = true;
  pressedAt = performance.now();
}

const isWithin = (ms: number) => performance.now() - pressedAt < ms;

/** Whether somebody has turned to a foreign page inside this one within this time. */
export const isInForeignPageSince = (ms: number): boolean => isInForeignPage && isWithin(ms);

/**
 * Whether somebody is writing here, or has turned to a text within this time. Who writes pauses now and then, and an input
 * method is asked for the right word.
 */
export const isInTextSince = (ms: number, pauseMs = WRITING_PAUSE_MS): boolean =>
  !isInForeignPage &&
  document.activeElement?.matches(TEXT) === true &&
  (isWithin(ms) || (isText && (isComposing() || isWithin(ms + pauseMs))));
