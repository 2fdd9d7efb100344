import type { CallbackObject } from "../../bridge/callSpec.ts";
import type { Point } from "../../bridge/geometry.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcFunctionWarp, ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import type {
  AuthorisationInvitation,
  AuthorisationParams,
  ContactRequestParams,
} from "../../bridge/permissionWindows.ts";
import type { ChatSelection, ContactSelection, DocumentChatSelection, Selection } from "../../bridge/selectors.ts";
import { ipcRenderToMain, setTopBarWithType } from "../../bridge/windowEvent.ts";
import type { WindowOperations } from "../../bridge/windowOperations.ts";
import type { NewsOf, WindowParams } from "../../bridge/windowParams.ts";
import { WindowType } from "../../common/windowConfig.ts";
import { leadToWindow } from "./typingAhead.ts";

type Operations = WindowOperations<CallbackObject>;
type OnClose = () => void;

/**
 * Opens windows through the host. Each operation answers the window's id, or nothing while that window is being opened.
 */
export const windowManager = {
  isOpen: async (type: WindowType) => Boolean(await ask("isOpenWithType", type)),
  closeWinWithType: (types: WindowType | WindowType[]) => ask("closeWin", ...[types].flat()),

  showHistoryWin: (keyword?: NewsOf<"history">) => askToType("showHistoryWin", { param: keyword }),
  showReadInfoWin: (message: WindowParams["readInfo"]) => ask("showReadInfoWin", message),
  showSettingWin: (params: WindowParams["setting"] = {}) => ask("showSettingWin", params),
  showAboutWin: () => ask("showAboutWin"),
  showMiniChat: (param: WindowParams["miniChat"], onClose?: OnClose) =>
    ask("showMiniChat", { param, closeCb: callback(onClose) }),
  showNetworkSettingWin: (params: WindowParams["loginSetting"] = {}) => ask("showNetworkSettingWin", params),
  showFavoriteWin: (onClose?: OnClose) => askToType("showFavoriteWin", { closeCb: callback(onClose) }),
  showDebugWin: () => ask("showDebugWin"),
  showDockerWin: () => ask("showDockerWin"),
  /** Opens the person's own profile. */
  showNoticeWin: () => ask("showNoticeWin"),
  showGroupManageWin: ({ conversationId }: WindowParams["groupmanage"], onClose?: OnClose) =>
    ask("showGroupManageWin", { conv: { conversationId }, closeCb: callback(onClose) }),
  showPublicBoard: (params: WindowParams["notice"]) => ask("showPublicBoard", params),
  showModifyNickName: (params: WindowParams["modifynicknameingroup"]) => ask("showModifyNickName", params),
  showUpdateWin: (params: WindowParams["updateApplication"]) => ask("showUpdateWin", params),
  showFavoriteInfoWin: (favourite: WindowParams["favoriteInfo"]) => ask("showFavoriteInfoWin", favourite),
  showNewDeviceCheck: () => ask("showNewDeviceCheck"),
  showForwardMsgWin: (message: WindowParams["sharehistorymsg"]) => ask("showForwardMsgWin", message),
  showInviteConfirmWin: (params: WindowParams["inviteConfirm"]) => ask("showInviteConfirmWin", params),
  showInviteReasonWin: (onClose?: OnClose) => ask("showInviteReasonWin", { onClose: callback(onClose) }),
  showVerifyRealNameWin: (onClose?: OnClose) => ask("showVerifyRealNameWin", { closeCb: callback(onClose) }),
  showAuthWin: (options: AuthorisationParams) => ask("showAuthWin", options),
  showContactAddWin: (options: ContactRequestParams) => ask("showContactAddWin", options),
  showChatSelector: (param: ChatSelection) => askToType("showChatSelector", { param }),
  showContactSelector: (param: ContactSelection) => askToType("showContactSelector", { param }),
  showMiniChatSelector: (param: DocumentChatSelection) => ask("showMiniChatSelector", { param }),
  showEmotionPicker: (place: Point) => ask("showEmotionPicker", place),
  /** Shows a short text beside an element. It disappears by itself. */
  showTipsWin: (param: Omit<WindowParams["tipsWin"], "winId">) => ask("showTipsWin", { param }),
  /** Lets the person choose a screen or window to show. The `CaptureSource` comes by the message `cbChannel`. */
  showScreenSelect: (param: Selection) => ask("showScreenSelect", { param }),
  showImgPreviewWin: (param: WindowParams["imgPreview"]) => ask("showImgPreviewWin", { param }),
  showCaboraSelectWin: ({ closeCb }: { closeCb?: OnClose }) =>
    ask("showCaboraSelectWin", { closeCb: callback(closeCb) }),
  showCaboraApplyPermission: ({ closeCb, storeId = "" }: { closeCb?: OnClose; storeId?: string }) =>
    ask("showCaboraApplyWin", { closeCb: callback(closeCb), storeId }),
  showCaboraApplyingPermission: ({ closeCb, storeId = "" }: { closeCb?: OnClose; storeId?: string }) =>
    ask("showCaboraApplyingWin", { closeCb: callback(closeCb), storeId }),

  /** Use `openBrowser` instead, which decides when a window is needed. */
  showBrowserWin: (params: Operations["showBrowserWin"][0]["params"]) => ask("showBrowserWin", { params }),

  // Windows that get the events of a call. The host is told their ids.
  showRemoteWin: (params: WindowParams["remote"]) => tellHost("setRemoteWinId", ask("showRemoteWin", { params })),
  showRemoteCallingWin: (params: WindowParams["remoteCallingWin"]) =>
    tellHost("setRemoteCallingWinId", ask("showRemoteCallingWin", { params })),
  showRemoteInviteBarWin: (params: WindowParams["remoteInviteBarWin"]) =>
    tellHost("setBeRemoteWinId", ask("showRemoteInviteBarWin", { params })),
  showVoipWin: (params: WindowParams["voip"]) => tellHost("setVoipWinId", ask("showVoipWin", { params })),
  showVoipInviteWin: async (params: WindowParams["voipNotification"]) =>
    tellHost("setVoipInviteWinId", ask("showVoipInviteWin", { params, screen: await primaryDisplay() })),

  // Notices in a corner of the screen.
  showRemoteInviteWin: async (params: WindowParams["remoteInviteWin"]) =>
    ask("showRemoteInviteWin", { params, screen: await primaryDisplay() }),
  showMeetingInviteWin: async (params: WindowParams["meetingNotification"]) =>
    ask("showMeetingInviteWin", { params, screen: await primaryDisplay() }),
  showPassiveAuthWin: async (params: AuthorisationInvitation) =>
    ask("showPassiveAuthWin", { params, screen: await primaryDisplay() }),

  // Changes of the page's own title bar.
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

async function ask<Name extends keyof Operations>(
  operation: Name,
  ...args: Operations[Name]
): Promise<WindowId | undefined> {
  const answer = await ipcInvoke("invoke_window_manager", { [operation]: args });
  return (answer as Record<string, WindowId | undefined>)[operation];
}

/** For windows that begin with a search field: people type for it at once. */
function askToType<Name extends keyof Operations>(operation: Name, ...args: Operations[Name]) {
  const opening = ask(operation, ...args);
  leadToWindow(opening);
  return opening;
}

type CallWindowMessage =
  "setRemoteWinId" | "setRemoteCallingWinId" | "setBeRemoteWinId" | "setVoipWinId" | "setVoipInviteWinId";

async function tellHost(register: CallWindowMessage, opening: Promise<WindowId | undefined>) {
  const id = await opening;
  if (id) ipcSend(register, id);
  return id;
}

const callback = (onClose: OnClose | undefined) => onClose && ipcFunctionWarp(onClose);
const primaryDisplay = () => ipcInvoke("get_screen_primarydisplay");
