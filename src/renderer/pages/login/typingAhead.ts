/*
 * Lets people write on after Enter, although the next page of the sign-in is only shown after an answer. An invisible
 * field takes the keys until then.
 */

let field: HTMLInputElement | undefined;

export function holdKeys(): void {
  field = document.createElement("input");
  field.tabIndex = -1;
  field.style = "position: fixed; top: 50%; left: 50%; width: 1px; height: 1px; padding: 0; border: 0; opacity: 0";
  document.body.append(field);
  field.focus({ preventScroll: true });
}

/** Answers what was written since, unless the person has used something else. */
export function releaseKeys(): string {
  const written = field && document.activeElement === field ? field.value : "";
  field?.remove();
  field = undefined;
  return written;
}
