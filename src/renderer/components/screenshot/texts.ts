import { reactive, ref } from "vue";
import type { Point } from "../../../bridge/geometry.ts";

export interface PlacedText extends Point {
  id: number;
  colour: string;
  size: number;
  text: string;
}

interface Looks {
  colour: string;
  size: number;
}

/** Texts on a screenshot. `x` and `y` are the middle of each. Whatever changes them can be undone by what `did` gets. */
export function useTexts(did: (undo: () => void) => void, undoLast: () => void) {
  const texts = ref<PlacedText[]>([]);
  /** The one being written, */
  const open = ref<PlacedText>();
  /** and how it stood there before. Nothing for a new one. */
  let before: string | undefined;
  let lastId = 0;

  function remove(text: PlacedText): void {
    texts.value = texts.value.filter(({ id }) => id !== text.id);
    if (open.value?.id === text.id) open.value = undefined;
  }

  /** Whether there was something written. */
  function close(): boolean {
    const text = open.value;
    if (!text) return false;
    open.value = undefined;
    if (before === undefined) {
      if (!text.text.trim()) undoLast(); // removes it
      return text.text.trim() !== "";
    }
    const earlier = before;
    did(() => {
      text.text = earlier;
    });
    return false;
  }

  /** A click beside what is being written ends it. Else a new text begins here. */
  function press(at: Point, looks: Looks): void {
    if (open.value && before === undefined && !open.value.text) Object.assign(open.value, at);
    else if (!close()) {
      const text = reactive<PlacedText>({ ...at, ...looks, id: ++lastId, text: "" });
      texts.value.push(text);
      open.value = text;
      before = undefined;
      did(() => remove(text));
    }
  }

  function reopen(text: PlacedText): void {
    close();
    open.value = text;
    before = text.text;
  }

  function move(text: PlacedText, from: Point): void {
    did(() => Object.assign(text, from));
  }

  return { texts, open, close, press, reopen, move };
}
