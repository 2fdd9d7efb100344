/** Browsers give this code to keys that an input method has taken, also when they do not call them composing yet. */
const TAKEN_BY_INPUT_METHOD = 229;
/** The Escape that gives up a word in the making may arrive after the composition's end. */
const GIVES_UP_FOR_MS = 200;

/** When the last word was finished, or given up. */
let endedAt = Number.NEGATIVE_INFINITY;
globalThis.addEventListener?.("compositionstart", () => {
  endedAt = Number.POSITIVE_INFINITY;
});
globalThis.addEventListener?.("compositionend", ({ timeStamp }) => {
  endedAt = timeStamp;
});

/** Whether somebody writes a word with an input method, or did so just now. */
export const isComposingOrJustDid = ({ timeStamp }: Event, withinMs: number): boolean => timeStamp - endedAt < withinMs;

/** Whoever writes with an input method chooses, ends and gives up words by keys that mean nothing to anything else. */
export function isForInputMethod(event: KeyboardEvent): boolean {
  return (
    event.isComposing ||
    event.keyCode === TAKEN_BY_INPUT_METHOD ||
    (event.key === "Escape" && isComposingOrJustDid(event, GIVES_UP_FOR_MS))
  );
}

/** What ends a word in a field that takes several. An input method writes the signs of its own language, with the word. */
const WORD_ENDS = [",", "，", ";", "；"];

export const endsWord = (typed: string): boolean => WORD_ENDS.includes(typed.at(-1) ?? "");
export const withoutWordEnd = (typed: string): string => (endsWord(typed) ? typed.slice(0, -1) : typed);

/** False when the window loses the focus first. A browser that never sees a key come up takes its next press for a held one. */
export function released({ code }: KeyboardEvent): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const over = new AbortController();
  const listening = { capture: true, signal: over.signal };
  addEventListener("keyup", (event) => event.code === code && resolve(true), listening);
  addEventListener("blur", (event) => event.target === window && resolve(false), listening);
  return promise.finally(() => over.abort());
}
