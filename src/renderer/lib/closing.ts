import { onScopeDispose, watch } from "vue";
import { ipcCloseCurrentWindow, ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import { useWindowMessage } from "./listening.ts";

/** As long as there is something to lose, closing the window asks first: by its title bar, a key or the desktop. */
export function askBeforeClosing(
  hasChanges: () => boolean,
  ask: () => void,
  /** What the page has written is there again after the next start. */
  { isKept = false } = {},
): { close: () => void } {
  watch(hasChanges, (decides) => ipcSend("decidesClosing", decides));
  useWindowMessage("onWinClose", ask);
  if (!isKept) askBeforeLeaving(hasChanges);
  return {
    close() {
      ipcSend("decidesClosing", false);
      ipcCloseCurrentWindow();
    },
  };
}

const unsaved = new Set<() => boolean>();

/**
 * For whatever somebody fills in, in a window or a dialog, and nothing keeps: while there are changes, they are asked
 * before they quit, sign out or start the client anew.
 */
export function askBeforeLeaving(hasChanges: () => boolean): void {
  function tell(has: boolean): void {
    const before = unsaved.size > 0;
    if (has) unsaved.add(hasChanges);
    else unsaved.delete(hasChanges);
    if (unsaved.size > 0 !== before) ipcSend("hasUnsaved", !before);
  }
  watch(hasChanges, tell, { immediate: true });
  onScopeDispose(() => tell(false));
}

/** Whether somebody agrees to lose what is not saved, in any window. The session or the client may end then. */
export const mayLeave = (): Promise<boolean> => ipcInvoke("may_leave");
