import { showMenu } from "../../../lib/contextMenu.ts";

/** Below the button that was pressed. */
export function offerBelow({ currentTarget }: Event, ...items: { label: string; click: () => void }[]): void {
  const { left, bottom } = (currentTarget as Element).getBoundingClientRect();
  showMenu(items, { x: Math.round(left), y: Math.round(bottom) });
}
