import type { WindowType } from "../common/windowConfig.ts";
import type { HostMessages } from "./hostMessages.ts";
import { ipcSend } from "./pageHelpers.ts";

export interface TopBarConfig {
  showTopBar: boolean;
  showMax?: boolean;
  showMin?: boolean;
  showMiniBtn?: boolean;
  showAlwaystop?: boolean;
  /** The page decides what happens when its window is closed. */
  selfClose?: boolean;
  /** A dark title bar, for windows with video. */
  blackMode?: boolean;
}

/** How a page sets up its window's title bar. The host sends each message back to the same page. */
export interface TitleBarMessages {
  hideTopBar: [];
  setTopMaxAndMini: [];
  setTopBarWithConfig: [config: TopBarConfig];
  setTopBarWithType: [type: WindowType];
  setTopBarStatus: [status: "unmax"];
  onThemeGray: [];
  updateWinTitle: [title?: string];
}

/** Messages of other windows to the sign-in page. The host relays them to the main window. */
export interface SignInMessages {
  onNetworkSetCompleted: [opener: string];
  logoutSuccess: [];
  /** The client uses another server now. */
  serverChanged: [];
  reloadLogin: [];
}

export const titleBarEvents = [
  "hideTopBar",
  "setTopMaxAndMini",
  "setTopBarWithConfig",
  "setTopBarWithType",
  "setTopBarStatus",
  "onThemeGray",
  "updateWinTitle",
] as const satisfies (keyof TitleBarMessages)[];

export const signInEvents = [
  "onNetworkSetCompleted",
  "logoutSuccess",
  "serverChanged",
  "reloadLogin",
] as const satisfies (keyof SignInMessages)[];

type WindowEvent = keyof TitleBarMessages | keyof SignInMessages;

export function ipcRenderToMain<Name extends WindowEvent>(name: Name, ...args: HostMessages[Name]): void {
  ipcSend(name, ...args);
}

export function setTopBarWithConfig(config: TopBarConfig): void {
  ipcRenderToMain("setTopBarWithConfig", config);
}

export function setTopBarWithType(type: WindowType): void {
  ipcRenderToMain("setTopBarWithType", type);
}

export function setTopBarStatus(status: "unmax"): void {
  ipcRenderToMain("setTopBarStatus", status);
}
