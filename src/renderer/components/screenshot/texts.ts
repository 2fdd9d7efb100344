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

/** Texts on a screenshot. `x` and `y` are the centre. `did` gets a function that undoes a change. */
export function useTexts(did: (undo: () => void) => void, undoLast: () => void) {
  const texts = ref<PlacedText[]>([]);
  /** The text that is being edited, */
  const open = ref<PlacedText>();
  /** and its earlier content. Nothing for a new one. */
  let before: string | undefined;
  let lastId = 0;

  function remove(text: PlacedText): void {
    texts.value = texts.value.filter(({ id }) => id !== text.id);
    if (open.value?.id === text.id) open.value = undefined;
  }

  /** Ends editing. Answers whether a text was being edited. */
  function close(): boolean {
    const text = open.value;
    if (!text) return false;
    open.value = undefined;
    if (before === undefined) {
      if (!text.text.trim()) undoLast(); // removes the empty text
      return text.text.trim() !== "";
    }
    const earlier = before;
    did(() => {
      text.text = earlier;
    });
    return false;
  }

  /** A click outside ends editing; without an open text it begins a new one. */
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
