import { topDialog, useSight } from "../lib/topLayer.ts";
import { useMessage } from "./modules/Message.ts";

/**
 * Answers whether people can see the component: its window is in use, and no other page or dialog covers it. Only
 * visible messages may be reported as read.
 */
export function useIsSeen(): () => boolean {
  const store = useMessage();
  const isShown = useSight();
  return () => store.winIsFocused && isShown() && !topDialog();
}
