import { halfWidth } from "../../../common/caseless.ts";

type Field = Pick<HTMLInputElement, "value" | "selectionStart" | "setSelectionRange">;

/** Removes all matches from a field, where wide letters and digits count as the usual ones. Keeps the caret behind the same letter. */
export function removeMatches(field: Field, pattern: RegExp): void {
  const typed = halfWidth(field.value);
  const kept = typed.replaceAll(pattern, "");
  if (kept === field.value) return;
  const caret = typed.slice(0, field.selectionStart ?? undefined).replaceAll(pattern, "").length;
  field.value = kept;
  field.setSelectionRange(caret, caret);
}
