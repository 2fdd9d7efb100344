import Quill, { Delta, type Range } from "quill/core";
import Keyboard from "quill/modules/keyboard";
import { toast } from "../../../lib/appHelper.ts";
import { type Content, embedKinds, lengthOf, type Piece, readContent } from "../../../lib/content/content.ts";
import { t } from "../../../lib/translator.ts";
import { embedElementAt, registerEmbeds } from "./embeds.ts";
import { Steps } from "./steps.ts";

/** After a longer pause, typing begins a new step for undoing. */
const PAUSE_MS = 1000;
/** The length of ten messages. In much longer paragraphs the browser needs seconds to place the cursor. */
const MOST_LETTERS = 40_000;

export type Box = ReturnType<typeof createBox>;

/**
 * The field in which messages are written. It contains text and embeds, such as pictures and cards. An embed has the
 * length 1.
 */
export function createBox(place: HTMLElement, label: string) {
  registerEmbeds();
  Quill.register("modules/history", Steps, true);
  const quill = new Quill(place, {
    formats: embedKinds,
    modules: { history: { delay: PAUSE_MS, userOnly: true }, keyboard: { bindings: withoutFormatting() } },
  });
  moveCursorAtOnce(quill);
  const { root } = quill;
  root.spellcheck = false;
  root.setAttribute("role", "textbox");
  root.setAttribute("aria-multiline", "true");
  root.setAttribute("aria-label", label);

  root.addEventListener("click", ({ detail }) => detail === 3 && selectAll());
  root.addEventListener("focus", () => restoreCursor(quill));
  // A picture only has its height once it is loaded, and can then push the cursor out of the visible part.
  root.addEventListener("load", () => quill.hasFocus() && quill.scrollSelectionIntoView(), { capture: true });
  // Messages have no bold text. The browser would format the element without the editor's knowledge.
  root.addEventListener("beforeinput", (event) => event.inputType.startsWith("format") && event.preventDefault());

  quill.keyboard.addBinding({ key: "y", shortKey: true }, () => quill.history.redo()); // the same as Ctrl+Shift+Z

  /** Leaves out the line break that ends every text. The browser's own command can miss an embed at the end. */
  const selectAll = () => quill.setSelection(0, quill.getLength() - 1, "user");

  const read = (range?: Range): Content =>
    readContent(range ? quill.getContents(range.index, range.length) : quill.getContents());

  const cursor = (): Range => quill.getSelection() ?? quill.selection.savedRange;

  /** Whether another field that can be seen has the keys. */
  function isOtherFieldUsed(): boolean {
    const { activeElement: used } = document;
    return used !== root && used?.matches("input, textarea, [contenteditable]") === true && used.checkVisibility();
  }

  /** Held for what is still being read. They move with the text around them. */
  const places = new Set<Range>();
  /** Whether the present change fills one of them. */
  let isFilling = false;
  quill.on("text-change", (change: Delta) => {
    for (const place of places) {
      // What is held first also comes first; typed text comes behind all of it, and has replaced the selection.
      const typed = { index: change.transformPosition(place.index, true), length: 0 };
      Object.assign(place, isFilling ? moved(place, change) : typed);
    }
  });

  /** Makes the change a step of its own for undoing, apart from typing before and after it. */
  function changeAtOnce(change: Delta): void {
    quill.history.cutoff();
    quill.updateContents(change, "user");
    quill.history.cutoff();
  }

  /**
   * Replaces the selection, or inserts at the last position of the cursor, and places the cursor behind it. In a held
   * place it leaves the cursor where somebody writes by now. Takes the focus unless somebody is writing in another
   * field.
   */
  function insert(pieces: Piece[], place?: Range): void {
    if (!isOtherFieldUsed()) quill.focus({ preventScroll: true });
    const before = cursor();
    const { index, length } = place ?? before;
    if (quill.getLength() - length + lengthOf({ ops: pieces }) > MOST_LETTERS) {
      toast(t("发送消息内容超长，请分条发送"));
      return;
    }
    const change = new Delta([{ retain: index }, { delete: length }, ...pieces].filter(isStep));
    isFilling = place !== undefined;
    changeAtOnce(change);
    isFilling = false;
    const after = moved(before, change);
    if (quill.hasFocus()) {
      quill.setSelection(after, "user");
      quill.scrollSelectionIntoView();
    } else quill.selection.savedRange = after;
  }

  /** Replaces the whole content. This cannot be undone, because the user has not typed it. */
  function replace(content: Content, cursorAfter?: Range): void {
    quill.setContents(new Delta(content.ops), "silent");
    quill.history.clear();
    dropBrowsersSteps(root);
    // The cursor also has to be there when the text box gets the focus later.
    quill.selection.savedRange = cursorAfter ?? endOfText();
    if (quill.hasFocus()) quill.setSelection(quill.selection.savedRange, "silent");
    root.scrollTop = root.scrollHeight;
  }

  const endOfText = (): Range => ({ index: quill.getLength() - 1, length: 0 });

  function held({ index, length }: Range): Range {
    const place = { index, length };
    places.add(place);
    return place;
  }

  return {
    quill,
    read,
    isOtherFieldUsed,
    insert,
    cursor,
    selectAll,
    /** Keeps the cursor's place, for `insert`, until it is released. */
    holdPlace: (): Range => held(cursor()),
    /** The same for the end of the text. */
    holdEnd: (): Range => held(endOfText()),
    release: (place: Range): boolean => places.delete(place),
    write(content: Content): void {
      replace(content);
      for (const place of places) Object.assign(place, endOfText());
    },
    /** Removes the first part, which has been sent, from under somebody who writes on behind it. */
    removeStart(length: number): void {
      const change = new Delta().delete(length);
      const after = moved(cursor(), change);
      for (const place of places) Object.assign(place, moved(place, change));
      replace(read({ index: length, length: quill.getLength() - length }), after);
    },
    /** Inserts before the present content, without moving the cursor in it. */
    prepend({ ops }: Content): void {
      const range = quill.getSelection();
      quill.updateContents(new Delta(ops), "silent");
      for (const place of places) place.index += lengthOf({ ops });
      quill.selection.savedRange = { index: quill.getLength() - 1, length: 0 };
      if (range) quill.setSelection(range.index + lengthOf({ ops }), range.length, "silent");
    },
    /** Moves a part of the content to the cursor. */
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
    /** Places the cursor where the pointer is, before or behind an embed but never inside. */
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
    /** Makes an input method finish the word that is being composed. Answers whether there was one. */
    endComposing(): boolean {
      const { isComposing } = quill.composition;
      if (isComposing) root.blur();
      return isComposing;
    },
    /** Calls `act` at once, or when the input method has finished the word. */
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
 * The editor removes the cursor before it places it anew, even where it already is. Without a cursor the browser resets
 * the input method a moment later, and whoever writes on right after sending loses the first letter.
 */
function moveCursorAtOnce({ selection }: Quill): void {
  const place = selection.setNativeRange.bind(selection);
  selection.setNativeRange = (start, startOffset = 0, end = start, endOffset = startOffset, force = false) => {
    if (!start?.parentNode || !end?.parentNode || !selection.hasFocus()) {
      place(start, startOffset, end, endOffset, force);
      return;
    }
    const [from, to] = [outsideOfBreak(start, startOffset), outsideOfBreak(end, endOffset)];
    getSelection()?.setBaseAndExtent(...from, ...to);
  };
}

/** No cursor can be inside the element of a line break, which stands in each empty line. */
const outsideOfBreak = (node: Node, offset: number): [Node, number] =>
  node instanceof HTMLBRElement && node.parentNode
    ? [node.parentNode, [...node.parentNode.childNodes].indexOf(node)]
    : [node, offset];

/**
 * Restores the cursor when the text box gets the focus. After Tab the browser places it at the beginning, and after a
 * dialog nowhere. A click places it afterwards.
 */
function restoreCursor(quill: Quill): void {
  const { savedRange } = quill.selection;
  const [given] = quill.selection.getRange();
  if (given && (given.index + given.length > 0 || savedRange.index + savedRange.length === 0)) return;
  quill.setSelection(savedRange, "silent");
  quill.scrollSelectionIntoView();
}

/**
 * The browser has its own list of up to a thousand steps for undoing, and keeps their content in memory until the
 * element is removed from the page. `moveBefore` counts as that, but does not take the focus away.
 */
function dropBrowsersSteps(field: HTMLElement): void {
  field.parentNode?.moveBefore(field, field.nextSibling);
  // With its next layout the browser places the cursor at the beginning. This forces the layout now, before the cursor
  // is set.
  field.getBoundingClientRect();
}

/** Where this part of the text is after the change. What is inserted at its edges comes before it. */
function moved({ index, length }: Range, change: Delta): Range {
  const start = change.transformPosition(index);
  return { index: start, length: change.transformPosition(index + length) - start };
}

function isStep(step: object): boolean {
  return !("retain" in step && step.retain === 0) && !("delete" in step && step.delete === 0);
}

/** Removes the editor's own keys, such as those for lists and bold text, except those that move over embeds. */
function withoutFormatting() {
  const names = Object.keys(Keyboard.DEFAULTS.bindings ?? {});
  return Object.fromEntries(names.filter((name) => !name.startsWith("embed ")).map((name) => [name, null]));
}
