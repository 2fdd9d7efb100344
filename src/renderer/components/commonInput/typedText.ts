type Field = Pick<HTMLInputElement, "value" | "selectionStart" | "setSelectionRange">;

/** Removes all matches from a field, and keeps the caret behind the same letter. */
export function removeMatches(field: Field, pattern: RegExp): void {
  const kept = field.value.replaceAll(pattern, "");
  if (kept === field.value) return;
  const caret = field.value.slice(0, field.selectionStart ?? undefined).replaceAll(pattern, "").length;
  field.value = kept;
  field.setSelectionRange(caret, caret);
}
