import type { Delta } from "quill/core";
import History from "quill/modules/history";

/** What is undone at once: a word with the space behind it, or what was deleted in one go. A pause ends both. */
export class Steps extends History {
  /** Empty: something was deleted. */
  #typed = "";

  override record(change: Delta, before: Delta): void {
    const typed = textTyped(change);
    const isDeleting = change.ops.some((step) => step.delete);
    const isSameStep = isDeleting ? typed === "" && this.#typed === "" : goesOn(this.#typed, typed);
    if (!isSameStep) this.cutoff();
    super.record(change, before);
    this.lastRecorded = Date.now(); // a pause begins with the last letter
    this.#typed = typed;
  }
}

const goesOn = (before: string, typed: string): boolean => before !== "" && !(/\s$/.test(before) && /^\S/.test(typed));

const textTyped = ({ ops }: Delta): string =>
  ops.map(({ insert }) => (typeof insert === "object" ? "\ufffc" : insert)).join("");
