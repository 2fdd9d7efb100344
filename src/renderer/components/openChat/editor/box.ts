import Quill, { Delta, type Range } from "quill/core";
import Keyboard from "quill/modules/keyboard";
import { toast } from "../../../lib/appHelper.ts";
import { type Content, embedKinds, lengthOf, type Piece, readContent } from "../../../lib/content/content.ts";
import { t } from "../../../lib/translator.ts";
import { embedElementAt, registerEmbeds } from "./embeds.ts";
import { Steps } from "./steps.ts";

/** Whoever pauses for longer goes on with something new. */
const PAUSE_MS = 1000;
/** As long as ten messages. The browser takes seconds to set the cursor in a paragraph that is much longer. */
const MOST_LETTERS = 40_000;

export type Box = ReturnType<typeof createBox>;

/** The field in which messages are written: text, and embeds of one place each. */
export function createBox(place: HTMLElement, label: string) {
  registerEmbeds();
  Quill.register("modules/history", Steps, true);
  const quill = new Quill(place, {
    formats: embedKinds,
    modules: { history: { delay: PAUSE_MS, userOnly: true }, keyboard: { bindings: withoutFormatting() } },
  });
  const { root } = quill;
  root.spellcheck = false;
  root.setAttribute("role", "textbox");
  root.setAttribute("aria-multiline", "true");
  root.setAttribute("aria-label", label);

  root.addEventListener("click", ({ detail }) => detail === 3 && selectAll());
  root.addEventListener("focus", () => restoreCursor(quill));
  // A picture takes its room only once it is loaded, and may push the cursor out of sight.
  root.addEventListener("load", () => quill.hasFocus() && quill.scrollSelectionIntoView(), { capture: true });
  // There is nothing bold in messages. The browser would change the page behind the field's back.
  root.addEventListener("beforeinput", (event) => event.inputType.startsWith("format") && event.preventDefault());

  quill.keyboard.addBinding({ key: "y", shortKey: true }, () => quill.history.redo()); // beside Ctrl+Shift+Z

  /** Without the line break that ends every text. The browser may leave out an embed at the end. */
  const selectAll = () => quill.setSelection(0, quill.getLength() - 1, "user");

  const read = (range?: Range): Content =>
    readContent(range ? quill.getContents(range.index, range.length) : quill.getContents());

  /** Typing runs together for undoing; what is put in at once goes at once. */
  function changeAtOnce(change: Delta): void {
    quill.history.cutoff();
    quill.updateContents(change, "user");
    quill.history.cutoff();
  }

  /**
   * In the place of what is selected, else where the cursor was. That comes behind it, and gets the keys unless somebody
   * writes elsewhere meanwhile.
   */
  function insert(pieces: Piece[]): void {
    if (!isWritingElsewhere(root)) quill.focus({ preventScroll: true });
    const { index, length } = quill.getSelection() ?? quill.selection.savedRange;
    if (quill.getLength() - length + lengthOf({ ops: pieces }) > MOST_LETTERS) {
      toast(t("发送消息内容超长，请分条发送"));
      return;
    }
    const change = new Delta([{ retain: index }, { delete: length }, ...pieces].filter(isStep));
    changeAtOnce(change);
    const end = { index: index + lengthOf({ ops: pieces }), length: 0 };
    if (quill.hasFocus()) {
      quill.setSelection(end, "user");
      quill.scrollSelectionIntoView();
    } else quill.selection.savedRange = end;
  }

  return {
    quill,
    read,
    insert,
    selectAll,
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
      changeAtOnce(new Delta(change.filter(isStep)));
      quill.setSelection(isBackwards ? to + length : to, "user");
    },
    /** Beside an embed, not into it. */
    moveCursorTo({ target, clientX, clientY }: MouseEvent): void {
      quill.focus({ preventScroll: true });
      const element = embedElementAt(target);
      const embed = element && Quill.find(element);
      if (embed && !(embed instanceof Quill)) {
        const { left, width } = element.getBoundingClientRect();
        quill.setSelection(quill.getIndex(embed) + (clientX > left + width / 2 ? 1 : 0), "user");
        return;
      }
      const caret = document.caretPositionFromPoint(clientX, clientY);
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

function isWritingElsewhere(field: HTMLElement): boolean {
  const { activeElement } = document;
  return activeElement !== field && activeElement?.matches("input, textarea, [contenteditable]") === true;
}

function isStep(step: object): boolean {
  return !("retain" in step && step.retain === 0) && !("delete" in step && step.delete === 0);
}

/** Keys that make lists and bold text are ours. Those that step over embeds stay. */
function withoutFormatting() {
  const names = Object.keys(Keyboard.DEFAULTS.bindings ?? {});
  return Object.fromEntries(names.filter((name) => !name.startsWith("embed ")).map((name) => [name, null]));
}
