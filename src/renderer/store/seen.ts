import { topDialog, useSight } from "../lib/topLayer.ts";
import { useMessage } from "./modules/Message.ts";

/**
 * Whether somebody can see what the component shows: their window is in use, and neither another page nor a dialog lies
 * over it. Only what is seen may count as read.
 */
export function useIsSeen(): () => boolean {
  const store = useMessage();
  const isShown = useSight();
  return () => store.winIsFocused && isShown() && !topDialog();
}
