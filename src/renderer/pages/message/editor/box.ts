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

  const read = (range?: Range): Content =>
    readContent(range ? quill.getContents(range.index, range.length) : quill.getContents());

  /** In the place of what is selected, else at the end of what stands there. The cursor comes behind it. */
  function insert(pieces: Piece[]): void {
    const { index, length } = quill.getSelection(true);
    const change = new Delta([{ retain: index }, { delete: length }, ...pieces].filter(isStep));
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
      if (quill.hasFocus()) quill.setSelection(quill.getLength() - 1, "silent");
    },
    whenAtRest(act: () => void): void {
      if (quill.composition.isComposing) quill.once("composition-end", () => queueMicrotask(act));
      else act();
    },
    isEmpty: (): boolean => quill.getLength() <= 1,
    focus(): void {
      if (quill.hasFocus()) return;
      quill.focus({ preventScroll: true });
    },
  };
}

function isStep(step: object): boolean {
  return !("retain" in step && step.retain === 0) && !("delete" in step && step.delete === 0);
}

/** Keys that make lists and bold text are ours. Those that step over embeds stay. */
function withoutFormatting() {
  const names = Object.keys(Keyboard.DEFAULTS.bindings ?? {});
  return Object.fromEntries(names.filter((name) => !name.startsWith("embed ")).map((name) => [name, null]));
}
