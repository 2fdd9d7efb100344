/** The Escape that gives up a word in the making may arrive after the composition's end. */
const LASTS_MS = 200;

/** Gives the question whether somebody writes with an input method just now: then Enter and Escape are its own. */
export function followComposition(signal?: AbortSignal): () => boolean {
  let isComposing = false;
  let ended: ReturnType<typeof setTimeout> | undefined;
  const begin = () => {
    clearTimeout(ended);
    isComposing = true;
  };
  const end = () => {
    ended = setTimeout(() => {
      isComposing = false;
    }, LASTS_MS);
  };
  addEventListener("compositionstart", begin, { signal });
  addEventListener("compositionend", end, { signal });
  return () => isComposing;
}

/** False when the window loses the focus first. A browser that never sees a key come up takes its next press for a held one. */
export function released({ code }: KeyboardEvent): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const over = new AbortController();
  const listening = { capture: true, signal: over.signal };
  addEventListener("keyup", (event) => event.code === code && resolve(true), listening);
  addEventListener("blur", (event) => event.target === window && resolve(false), listening);
  return promise.finally(() => over.abort());
}
