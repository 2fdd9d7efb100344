import type { CallSpec } from "../../bridge/callSpec.ts";
import type { CardWindow } from "../../bridge/hostObjects.ts";
import { ipcCall, ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../bridge/people.ts";
import type { CardHiding, CardSize, ProfileCard } from "../../bridge/profileCard.ts";
import type { WindowType } from "../../common/windowConfig.ts";
import { getUserAllDepartmentChains } from "./modules/user/departments.ts";

const ask = <const Spec extends CallSpec<CardWindow>>(spec: Spec) => ipcCall("invoke_profile_manager", spec);

/** Controls the window with a person's card. There is only one, which is used again for the next person. */
export const windowProfileManager = {
  isProfileWinShow: () => ask("isProfileWinShow"),
  isProfileWinFocused: () => ask("isProfileWinFocused"),
  getPreviousWinId: () => ask("getPreviousWinId"),
  getProfileWinId: () => ask("getProfileWinId"),
  reSizeProfileWin: (size: CardSize) => ask({ reSizeProfileWin: size }),
  foucsOrblue: (isFocused: boolean) => ask({ foucsOrblue: isFocused }),
  hideDelay: (hiding: CardHiding = {}) => ask({ hideDelay: hiding }),
  keepShow: () => ask("keepShow"),
  close: (type: WindowType) => ask({ close: type }),
  showProfileWin,

  /** Opens the card of a person with their departments. */
  async sendShowProfileEvent(user: UserRecord, options: Omit<ProfileCard, "userInfo">): Promise<void> {
    const allDepartmentInfo = await getUserAllDepartmentChains(user.userId);
    await showProfileWin({ ...options, userInfo: { ...user, allDepartmentInfo } });
  },
};

function showProfileWin({ event, ...card }: ProfileCard): Promise<unknown> {
  // Only these fields, because an event object cannot be sent to another process.
  const click = event && { screenX: event.screenX, screenY: event.screenY };
  return ipcInvoke("invoke_window_manager", { showProfileWin: [{ ...card, event: click }] });
}
