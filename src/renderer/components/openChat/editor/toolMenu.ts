import { showMenu } from "../../../lib/contextMenu.ts";

/** Opens the menu below the pressed button. */
export function offerBelow({ currentTarget }: Event, ...items: { label: string; click: () => void }[]): void {
  const { left, bottom } = (currentTarget as Element).getBoundingClientRect();
  showMenu(items, { x: Math.round(left), y: Math.round(bottom) });
}
