import Quill, { Delta, type Range } from "quill/core";
import Keyboard from "quill/modules/keyboard";
import { type Content, embedKinds, lengthOf, type Piece, readContent } from "../../../lib/content/content.ts";
import { registerEmbeds } from "./embeds.ts";

/** Steps that follow each other faster are undone together. */
const ONE_STEP_MS = 100;

export type Box = ReturnType<typeof createBox>;

/** The field in which messages are written: text, and embeds of one place each. */
export function createBox(place: HTMLElement, label: string) {
  registerEmbeds();
  const quill = new Quill(place, {
    formats: embedKinds,
    modules: { history: { delay: ONE_STEP_MS, userOnly: true }, keyboard: { bindings: withoutFormatting() } },
  });
  const { root } = quill;
  root.spellcheck = false;
  root.setAttribute("role", "textbox");
  root.setAttribute("aria-multiline", "true");
  root.setAttribute("aria-label", label);

  root.addEventListener("click", ({ detail }) => detail === 3 && quill.setSelection(0, quill.getLength() - 1, "user"));
  root.addEventListener("focus", () => restoreCursor(quill));

  const read = (range?: Range): Content =>
    readContent(range ? quill.getContents(range.index, range.length) : quill.getContents());

  /** In the place of what is selected, else at the end of what stands there. The cursor comes behind it. */
  function insert(pieces: Piece[]): void {
    const { index, length } = quill.getSelection(true);
    const change = new Delta([{ retain: index }, { delete: length }, ...pieces].filter(isStep));
    // Typing runs together for undoing; what is put in at once goes at once.
    quill.history.cutoff();
    quill.updateContents(change, "user");
    quill.setSelection(index + lengthOf({ ops: pieces }), "user");
    quill.scrollSelectionIntoView();
  }

  return {
    quill,
    read,
    insert,
    /** Nobody types this, and nobody can undo it. */
    write(content: Content): void {
      quill.setContents(new Delta(content.ops), "silent");
      quill.history.clear();
      dropBrowsersSteps(root);
      // Also where the cursor comes once the box has the focus again.
      quill.selection.savedRange = { index: quill.getLength() - 1, length: 0 };
      if (quill.hasFocus()) quill.setSelection(quill.selection.savedRange, "silent");
      root.scrollTop = root.scrollHeight;
    },
    /** Before what stands there. The cursor keeps its place in that. */
    prepend({ ops }: Content): void {
      const range = quill.getSelection();
      quill.updateContents(new Delta(ops), "silent");
      quill.selection.savedRange = { index: quill.getLength() - 1, length: 0 };
      if (range) quill.setSelection(range.index + lengthOf({ ops }), range.length, "silent");
    },
    /** To where the cursor is. */
    move(range: Range): void {
      const { index, length } = range;
      const to = quill.getSelection(true).index;
      if (to >= index && to <= index + length) return;
      const { ops } = read(range);
      const isBackwards = to < index;
      const change = isBackwards
        ? [{ retain: to }, ...ops, { retain: index - to }, { delete: length }]
        : [{ retain: index }, { delete: length }, { retain: to - index - length }, ...ops];
      quill.history.cutoff();
      quill.updateContents(new Delta(change.filter(isStep)), "user");
      quill.setSelection(isBackwards ? to + length : to, "user");
    },
    moveCursorTo({ clientX, clientY }: MouseEvent): void {
      const caret = document.caretPositionFromPoint(clientX, clientY);
      quill.focus({ preventScroll: true });
      if (caret && root.contains(caret.offsetNode)) getSelection()?.collapse(caret.offsetNode, caret.offset);
    },
    /** An input method takes what it has so far for written. Whether one was at work. */
    endComposing(): boolean {
      const { isComposing } = quill.composition;
      if (isComposing) root.blur();
      return isComposing;
    },
    /** When no input method is at work. */
    whenAtRest(act: () => void): void {
      if (quill.composition.isComposing) quill.once("composition-end", () => queueMicrotask(act));
      else act();
    },
    isEmpty: (): boolean => quill.getLength() <= 1,
    focus(): void {
      if (quill.hasFocus()) return;
      quill.focus({ preventScroll: true });
      quill.scrollSelectionIntoView();
    },
  };
}

/**
 * Back by Tab, or from the search, the browser puts the cursor before the first letter; a dialog that closes gives back
 * the focus alone. A click sets its own later.
 */
function restoreCursor(quill: Quill): void {
  const { savedRange } = quill.selection;
  const [given] = quill.selection.getRange();
  if (given && (given.index + given.length > 0 || savedRange.index + savedRange.length === 0)) return;
  quill.setSelection(savedRange, "silent");
  quill.scrollSelectionIntoView();
}

/**
 * The browser keeps a thousand steps for an undoing of its own, with all that stood in them, until their field leaves
 * its place. Moved in this way it keeps the focus.
 */
function dropBrowsersSteps(field: HTMLElement): void {
  field.parentNode?.moveBefore(field, field.nextSibling);
  // With its next layout the browser puts the cursor before the first letter: that must not come after we have set it.
  field.getBoundingClientRect();
}

function isStep(step: object): boolean {
  return !("retain" in step && step.retain === 0) && !("delete" in step && step.delete === 0);
}

/** Keys that make lists and bold text are ours. Those that step over embeds stay. */
function withoutFormatting() {
  const names = Object.keys(Keyboard.DEFAULTS.bindings ?? {});
  return Object.fromEntries(names.filter((name) => !name.startsWith("embed ")).map((name) => [name, null]));
}
