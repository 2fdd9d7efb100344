import { isForInputMethod } from "../../../lib/keyboard.ts";
import type { Box } from "./box.ts";
import { firstCharacterLength, lastCharacterLength } from "./characters.ts";

export interface KeyActions {
  /** Ctrl+Enter sends, and Enter alone begins a new line. */
  sendsWithControl(): boolean;
  send(): void;
  /** A list of people is open above the cursor. It takes the key, or leaves it to the text. */
  takenByMentions(key: string, otherwise: () => void): boolean;
  /** For whoever looks into a fault. */
  insertLogs(): void;
  /** In an empty box: up or down in the list of conversations. */
  openNeighbour(direction: -1 | 1): void;
}

/** Before the text box itself hears a key. Whatever belongs to an input method stays with it. */
export function listenToKeys(box: Box, actions: KeyActions): void {
  const { quill } = box;

  /** Tab writes spaces for whoever is writing. Who only comes by on the way through the window goes on with it. */
  let isPassing = false;
  const stay = () => {
    isPassing = false;
  };
  quill.root.addEventListener("focus", ({ relatedTarget }) => {
    isPassing = relatedTarget !== null;
  });
  quill.root.addEventListener("click", stay);
  quill.on("text-change", stay);

  function enter(hasModifier: boolean): void {
    if (hasModifier === actions.sendsWithControl()) actions.send();
    else box.insert([{ insert: "\n" }]);
  }

  /** Whole characters: half an emoji is none. */
  function remove(direction: -1 | 1): boolean {
    const range = quill.getSelection();
    if (!range) return false;
    const length = range.length || lengthOfNext(range.index, direction);
    const index = range.length > 0 || direction === 1 ? range.index : range.index - length;
    if (index < 0 || index + length >= quill.getLength()) return true;
    quill.deleteText(index, length, "user");
    quill.setSelection(index, "user");
    return true;
  }

  /** Embeds and ends of lines have one place. */
  const lengthOfNext = (index: number, direction: -1 | 1): number =>
    (direction === 1 ? firstCharacterLength(textAfter(index)) : lastCharacterLength(textBefore(index))) || 1;

  // To the next embed or line.

  function textBefore(index: number): string {
    const [leaf, offset] = quill.getLeaf(index);
    return textIn(leaf).slice(0, offset);
  }

  function textAfter(index: number): string {
    const [leaf, offset] = quill.getLeaf(index + 1);
    return offset > 0 ? textIn(leaf).slice(offset - 1) : "";
  }

  /** The browser, which removes words, would take only a part of an embed. */
  function removeWord(direction: -1 | 1): boolean {
    const { index = 0, length = 0 } = quill.getSelection() ?? {};
    const isWordNext = length === 0 && (direction === 1 ? textAfter(index) : textBefore(index)).trim() !== "";
    return !isWordNext && remove(direction);
  }

  function handle(event: KeyboardEvent): boolean {
    const { key, code, ctrlKey, altKey, shiftKey, metaKey } = event;
    if (ctrlKey && altKey && shiftKey && code === "KeyF") {
      actions.insertLogs();
      return true;
    }
    const hasModifier = ctrlKey || altKey || shiftKey || metaKey;
    if (!hasModifier && actions.takenByMentions(key, () => enter(false))) return true;
    if (key === "Enter") {
      enter(hasModifier);
      return true;
    }
    if ((ctrlKey || metaKey) && key === "a") {
      box.selectAll();
      return true;
    }
    if (ctrlKey && !altKey && !shiftKey && !metaKey) {
      if (key === "Backspace") return removeWord(-1);
      if (key === "Delete") return removeWord(1);
    }
    if (hasModifier) return false;
    switch (key) {
      case "Tab":
        if (isPassing || box.isEmpty()) return false;
        box.insert([{ insert: "  " }]);
        return true;
      case "Backspace":
        return remove(-1);
      case "Delete":
        return remove(1);
      case "ArrowUp":
      case "ArrowDown":
        if (!box.isEmpty()) return false;
        actions.openNeighbour(key === "ArrowUp" ? -1 : 1);
        return true;
      default:
        return false;
    }
  }

  quill.container.addEventListener(
    "keydown",
    (event) => {
      if (isForInputMethod(event)) return;
      if (handle(event)) event.preventDefault();
    },
    { capture: true },
  );
}

type Leaf = ReturnType<Box["quill"]["getLeaf"]>[0];

/** None in an embed. */
function textIn(leaf: Leaf): string {
  const value = leaf?.value();
  return typeof value === "string" ? value : "";
}
