/** So that a text's menu can copy it without anything being marked before. */
export function selectWhole({ target }: Pick<MouseEvent, "target">): void {
  const selection = getSelection();
  if (selection?.isCollapsed && target instanceof Element && target.firstChild instanceof Text) {
    selection.selectAllChildren(target);
  }
}
