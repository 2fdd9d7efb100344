type Field = Pick<HTMLInputElement, "value" | "selectionStart" | "setSelectionRange">;

/** Takes out every match of a global pattern. The caret stays behind the letter it stood behind. */
export function removeMatches(field: Field, pattern: RegExp): void {
  const kept = field.value.replaceAll(pattern, "");
  if (kept === field.value) return;
  const caret = field.value.slice(0, field.selectionStart ?? undefined).replaceAll(pattern, "").length;
  field.value = kept;
  field.setSelectionRange(caret, caret);
}
