import { topDialog, usePageVisibility } from "../lib/topLayer.ts";
import { useMessage } from "./modules/Message.ts";

/** Messages count as seen when they have been in sight for this long. Those that are only scrolled past do not. */
export const SEEN_AFTER_MS = 500;

/**
 * Answers whether somebody can see the component: they are at the machine, its window is in use, and no other page or
 * dialog covers it. Only then messages are seen, for numbers, guides and read receipts alike.
 */
export function useIsSeen(): () => boolean {
  const store = useMessage();
  const isShown = usePageVisibility();
  return () => store.winIsFocused && !store.isAway && isShown() && !topDialog();
}
