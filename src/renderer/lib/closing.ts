import { watch } from "vue";
import { ipcCloseCurrentWindow, ipcSend } from "../../bridge/pageHelpers.ts";
import { useWindowMessage } from "./listening.ts";

/** As long as there is something to lose, closing the window asks first: by its title bar, a key or the desktop. */
export function askBeforeClosing(hasChanges: () => boolean, ask: () => void): { close: () => void } {
  watch(hasChanges, (decides) => ipcSend("decidesClosing", decides));
  useWindowMessage("onWinClose", ask);
  return {
    close() {
      ipcSend("decidesClosing", false);
      ipcCloseCurrentWindow();
    },
  };
}
