/** Selects the whole text at the pointer, for copying it by the menu. An existing selection there is kept. */
export function selectWhole({ target }: Pick<MouseEvent, "target">): void {
  const selection = getSelection();
  if (!selection || !(target instanceof Element)) return;
  const hasText = [...target.childNodes].some((node) => node instanceof Text && node.data.trim() !== "");
  const isMarked = !selection.isCollapsed && selection.containsNode(target, true);
  if (hasText && !isMarked) selection.selectAllChildren(target);
}
