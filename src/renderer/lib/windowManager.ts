import type { PageListener } from "../../bridge/channel.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcFunctionWarp, ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import { ipcRenderToMain, setTopBarWithType } from "../../bridge/windowEvent.ts";
import { WindowType } from "../../common/windowConfig.ts";
import { pellix } from "./pellix.ts";

/** What a window is opened with: only its feature knows the fields. */
type Options = object;
type OnClose = () => void;

interface WebPage {
  url: string;
  title?: string;
  /** The address may say by itself where it wants to open. */
  checkBrowserRoute?: boolean;
}

/** Windows belong to the host. Each operation answers with the window's id, or nothing while that window is opening. */
export const windowManager = {
  closeWinWithType: (types: WindowType | WindowType[]) => ask("closeWin", ...[types].flat()),

  showHistoryWin: (param?: Options) => ask("showHistoryWin", { param }),
  showReadInfoWin: (options: Options) => ask("showReadInfoWin", options),
  showSettingWin: (options: Options = {}) => ask("showSettingWin", options),
  showAboutWin: () => ask("showAboutWin"),
  showMiniChat: (options: Options) => ask("showMiniChat", options),
  showNetworkSettingWin: (options: Options = {}) => ask("showNetworkSettingWin", options),
  showFavoriteWin: (onClose?: OnClose) => ask("showFavoriteWin", { closeCb: callback(onClose) }),
  showDebugWin: () => ask("showDebugWin"),
  showDockerWin: () => ask("showDockerWin"),
  /** The person's own profile, to edit. */
  showNoticeWin: () => ask("showNoticeWin"),
  showGroupManageWin: (conv: Options, onClose?: OnClose) =>
    ask("showGroupManageWin", { conv, closeCb: callback(onClose) }),
  showModifyNickName: (options: Options) => ask("showModifyNickName", options),
  showUpdateWin: (options: Options) => ask("showUpdateWin", options),
  showFavoriteInfoWin: (options: Options) => ask("showFavoriteInfoWin", options),
  showNewDeviceCheck: () => ask("showNewDeviceCheck"),
  showForwardMsgWin: (message: Options) => ask("showForwardMsgWin", message),
  showInviteConfirmWin: (options: Options) => ask("showInviteConfirmWin", options),
  showInviteReasonWin: (onClose?: OnClose) => ask("showInviteReasonWin", { onClose: callback(onClose) }),
  showVerifyRealNameWin: () => ask("showVerifyRealNameWin"),
  showAuthWin: (options: Options) => ask("showAuthWin", options),
  showContactAddWin: (options: Options) => ask("showContactAddWin", options),
  showImgPreviewWin: (param: Options) => ask("showImgPreviewWin", { param }),
  showCaboraSelectWin: ({ closeCb }: { closeCb?: PageListener }) =>
    ask("showCaboraSelectWin", { closeCb: callback(closeCb) }),
  showCaboraApplyPermission: ({ closeCb, storeId = "" }: { closeCb?: PageListener; storeId?: string }) =>
    ask("showCaboraApplyWin", { closeCb: callback(closeCb), storeId }),
  showCaboraApplyingPermission: ({ closeCb, storeId = "" }: { closeCb?: PageListener; storeId?: string }) =>
    ask("showCaboraApplyingWin", { closeCb: callback(closeCb), storeId }),

  showBrowserWin,
  showUnitInfoWin: ({ unitName, unitLink }: { unitName: string; unitLink: string }) =>
    showBrowserWin({ title: unitName, url: unitLink }),

  // Windows that get the events of a call: the host has to know them.
  showRemoteWin: (params: Options = {}) => askForCall("showRemoteWin", { params }, "setRemoteWinId"),
  showRemoteCallingWin: (params: Options = {}) =>
    askForCall("showRemoteCallingWin", { params }, "setRemoteCallingWinId"),
  showRemoteInviteBarWin: (params: Options = {}) =>
    askForCall("showRemoteInviteBarWin", { params }, "setBeRemoteWinId"),
  showVoipWin: (params: Options) => askForCall("showVoipWin", { params }, "setVoipWinId"),
  showVoipInviteWin: async (params: Options) =>
    askForCall("showVoipInviteWin", { params, screen: await primaryDisplay() }, "setVoipInviteWinId"),

  // Notices in a corner of the screen.
  showRemoteInviteWin: async (params: Options = {}) =>
    ask("showRemoteInviteWin", { params, screen: await primaryDisplay() }),
  showMeetingInviteWin: async (params: Options) =>
    ask("showMeetingInviteWin", { params, screen: await primaryDisplay() }),
  showPassiveAuthWin: async (params: Options) => ask("showPassiveAuthWin", { params, screen: await primaryDisplay() }),

  // The page's own title bar.
  hideTopBar: () => ipcRenderToMain("hideTopBar"),
  toSetThemeGray: () => ipcRenderToMain("onThemeGray"),
  toOnlyShowClose: () => ipcRenderToMain("setTopMaxAndMini"),
  toSetHomeTopBar: () => setTopBarWithType(WindowType.home),
  toSetLoginTopBar: () => setTopBarWithType(WindowType.login),
  toSetSettingTopBar() {
    setTopBarWithType(WindowType.setting);
    this.toSetThemeGray();
  },
  toSetNetworkSettingTopBar: () => setTopBarWithType(WindowType.networkSetting),
  toSetEditTopBar() {
    this.toOnlyShowClose();
    this.toSetThemeGray();
  },
};

/** Every web page that belongs to the client opens here. Our browser window has no page: the system's stands in. */
async function showBrowserWin({ url }: WebPage): Promise<void> {
  await pellix.openExternal(url);
}

async function ask(operation: string, ...args: unknown[]): Promise<WindowId | undefined> {
  const answer = await ipcInvoke("invoke_window_manager", { [operation]: args });
  return (answer as Record<string, WindowId | undefined>)[operation];
}

type CallWindowMessage =
  "setRemoteWinId" | "setRemoteCallingWinId" | "setBeRemoteWinId" | "setVoipWinId" | "setVoipInviteWinId";

async function askForCall(operation: string, options: Options, register: CallWindowMessage) {
  const id = await ask(operation, options);
  if (id) ipcSend(register, id);
  return id;
}

const callback = (listener: PageListener | undefined) => listener && ipcFunctionWarp(listener);
const primaryDisplay = () => ipcInvoke("get_screen_primarydisplay");
