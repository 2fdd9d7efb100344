/** Marks the text at the pointer, so that its menu can copy it. What somebody has marked there stays so. */
export function selectWhole({ target }: Pick<MouseEvent, "target">): void {
  const selection = getSelection();
  if (!selection || !(target instanceof Element)) return;
  const hasText = [...target.childNodes].some((node) => node instanceof Text && node.data.trim() !== "");
  const isMarked = !selection.isCollapsed && selection.containsNode(target, true);
  if (hasText && !isMarked) selection.selectAllChildren(target);
}
