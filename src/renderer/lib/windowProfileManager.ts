import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { WindowType } from "../../common/windowConfig.ts";

/** The profile card's window. */
export const windowProfileManager = {
  isProfileWinShow: () => ipcInvoke("invoke_profile_manager", "isProfileWinShow"),
  isProfileWinFocused: () => ipcInvoke("invoke_profile_manager", "isProfileWinFocused"),
  showProfileWin: (...args: unknown[]) => ipcInvoke("invoke_window_manager", { showProfileWin: args }),
  reSizeProfileWin: (request: object) => ipcInvoke("invoke_profile_manager", { reSizeProfileWin: request }),
  foucsOrblue: (isFocused: boolean) => ipcInvoke("invoke_profile_manager", { foucsOrblue: isFocused }),
  hideDelay: (options: object) => ipcInvoke("invoke_profile_manager", { hideDelay: options }),
  keepShow: () => ipcInvoke("invoke_profile_manager", "keepShow"),
  close: (type: WindowType) => ipcInvoke("invoke_profile_manager", { close: type }),
};
