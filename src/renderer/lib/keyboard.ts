import { keptTexts } from "./keptTexts.ts";

/** Says that somebody uses an input method. It is kept for the next start, whose first word depends on it. */
const INPUT_METHOD = "inputMethod";
/** The browser's key code for keys that an input method handles, even before it reports a composition. */
const TAKEN_BY_INPUT_METHOD = 229;
/** The Escape key that cancels a word of an input method may arrive this long after the end of the word. */
const GIVES_UP_FOR_MS = 200;

/** When the last word was finished or cancelled. */
let endedAt = Number.NEGATIVE_INFINITY;
/** Where a word is being composed. */
let field: Node | undefined;
globalThis.addEventListener?.("compositionstart", ({ target }) => {
  field = target as Node;
});
globalThis.addEventListener?.("compositionend", ({ timeStamp }) => {
  field = undefined;
  if (!hasInputMethod()) keptTexts.set(INPUT_METHOD, "used");
  endedAt = timeStamp;
});

/** The browser does not report the end of a word whose field is removed. */
export const isComposing = (): boolean => field?.isConnected === true;
const lastWordAt = () => (isComposing() ? Number.POSITIVE_INFINITY : endedAt);

/** Whoever pauses that long looks up from what they write. */
const PAUSE_MS = 1000;
const LOOKS_EVERY_MS = 100;

/** Any key counts: whoever has just sent something by Enter is about to write the next words. */
let pressedAt = Number.NEGATIVE_INFINITY;
globalThis.addEventListener?.(
  "keydown",
  ({ timeStamp }) => {
    pressedAt = timeStamp;
  },
  true,
);

/** Whether a key was pressed after the event. Two clicks with a key between them are no double click. */
export const hasPressedSince = ({ timeStamp }: Event): boolean => pressedAt > timeStamp;

/** To be awaited before something takes the keys by itself: the next words of somebody who writes would go there. */
export async function pauseInWriting(): Promise<void> {
  while (performance.now() - Math.max(pressedAt, lastWordAt()) < PAUSE_MS) {
    await new Promise((resolve) => setTimeout(resolve, LOOKS_EVERY_MS));
  }
}

export const hasInputMethod = (): boolean =>
  lastWordAt() > Number.NEGATIVE_INFINITY || keptTexts.get(INPUT_METHOD) !== undefined;

/** Whether a word is being composed with an input method, or was just now. */
export const isComposingOrJustDid = ({ timeStamp }: Event, withinMs: number): boolean =>
  timeStamp - lastWordAt() < withinMs;

/** Whether a key belongs to an input method, which uses it to choose, end or cancel words. */
export function isForInputMethod(event: KeyboardEvent): boolean {
  return (
    event.isComposing ||
    event.keyCode === TAKEN_BY_INPUT_METHOD ||
    (event.key === "Escape" && isComposingOrJustDid(event, GIVES_UP_FOR_MS))
  );
}

/** The browser's key code for the comma. Those of letters and digits are their character codes. */
const COMMA = 188;
const OTHER_LETTER = /^[^!-~\p{Script=Latin}]$/u;

/** The key of a command such as Ctrl+W. If the keyboard has no Latin letters, it is the letter that others have there. */
export function commandKey({ key, keyCode }: KeyboardEvent): string {
  if (!OTHER_LETTER.test(key)) return key;
  const usual = keyCode === COMMA ? "," : String.fromCharCode(keyCode).toLowerCase();
  return /^[a-z\d,]$/.test(usual) ? usual : key;
}

/** Characters that separate entries in a field. Input methods type those of their own language. */
const WORD_ENDS = [",", "，", ";", "；"];

export const endsWord = (typed: string): boolean => WORD_ENDS.includes(typed.at(-1) ?? "");
export const withoutWordEnd = (typed: string): string => (endsWord(typed) ? typed.slice(0, -1) : typed);

/**
 * Resolves when the key is released; false when the window loses the focus first. A browser that misses the release
 * takes the next press for a held key.
 */
export function released({ code }: KeyboardEvent): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const over = new AbortController();
  const listening = { capture: true, signal: over.signal };
  addEventListener("keyup", (event) => event.code === code && resolve(true), listening);
  addEventListener("blur", (event) => event.target === window && resolve(false), listening);
  return promise.finally(() => over.abort());
}
