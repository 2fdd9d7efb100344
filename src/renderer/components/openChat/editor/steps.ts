import type { Delta } from "quill/core";
import History from "quill/modules/history";

/**
 * Steps for undoing: a word with the space behind it, or characters deleted one after the other. A pause ends a step.
 */
export class Steps extends History {
  /** The text of the last change; empty if that has deleted something. */
  #typed = "";

  override record(change: Delta, before: Delta): void {
    const typed = textTyped(change);
    const isDeleting = change.ops.some((step) => step.delete);
    const isSameStep = isDeleting ? typed === "" && this.#typed === "" : goesOn(this.#typed, typed);
    if (!isSameStep) this.cutoff();
    super.record(change, before);
    this.lastRecorded = Date.now(); // so that a pause is counted from the last letter
    this.#typed = typed;
  }
}

const goesOn = (before: string, typed: string): boolean => before !== "" && !(/\s$/.test(before) && /^\S/.test(typed));

const textTyped = ({ ops }: Delta): string =>
  ops.map(({ insert }) => (typeof insert === "object" ? "\ufffc" : insert)).join("");
