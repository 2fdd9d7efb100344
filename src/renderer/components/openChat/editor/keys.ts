import { commandKey, isForInputMethod } from "../../../lib/keyboard.ts";
import type { Box } from "./box.ts";
import { firstCharacterLength, lastCharacterLength } from "./characters.ts";

export interface KeyActions {
  /** True: Ctrl+Enter sends, and Enter begins a new line. */
  sendsWithControl(): boolean;
  send(): void;
  /** Whether the open list of members uses the key. `otherwise` is called if it turns out later that it does not. */
  takenByMentions(key: string, otherwise: () => void): boolean;
  /** Attaches the packed logs, for reports about faults. */
  insertLogs(): void;
  /** Opens the previous or next conversation. Only called while the text box is empty. */
  openNeighbour(direction: -1 | 1): void;
}

/** Calls `used` whenever somebody writes in the text box or clicks into it. */
export function listenToUse({ quill: { container } }: Box, used: () => void): void {
  const first = { capture: true };
  container.addEventListener("mousedown", used, first);
  // Shortcuts mostly lead to something else.
  container.addEventListener("keydown", (event) => !(event.ctrlKey || event.altKey || event.metaKey) && used(), first);
}

/** Handles keys before the editor does, except those that belong to an input method. */
export function listenToKeys(box: Box, actions: KeyActions): void {
  const { quill } = box;

  /**
   * Tab only inserts spaces after a click or typed text. Until then it moves to the next element, so that people can go
   * through the window by Tab.
   */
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

  /** Removes whole characters, because an emoji consists of several units. */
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

  /** Embeds and line breaks have the length 1. */
  const lengthOfNext = (index: number, direction: -1 | 1): number =>
    (direction === 1 ? firstCharacterLength(textAfter(index)) : lastCharacterLength(textBefore(index))) || 1;

  // The two functions below read up to the next embed or line break.

  function textBefore(index: number): string {
    const [leaf, offset] = quill.getLeaf(index);
    return textIn(leaf).slice(0, offset);
  }

  function textAfter(index: number): string {
    const [leaf, offset] = quill.getLeaf(index + 1);
    return offset > 0 ? textIn(leaf).slice(offset - 1) : "";
  }

  /** The browser removes words, but it would only remove a part of an embed. */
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
    if ((ctrlKey || metaKey) && commandKey(event) === "a") {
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

/** Empty for an embed. */
function textIn(leaf: Leaf): string {
  const value = leaf?.value();
  return typeof value === "string" ? value : "";
}
