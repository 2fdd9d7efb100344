import type { CallbackName } from "../bridge/callSpec.ts";
import type { Bounds, Display, Point, Size } from "../bridge/geometry.ts";
import type { CardPlace } from "../bridge/profileCard.ts";
import type { KnownRoute } from "../bridge/windowParams.ts";
import { autoCorp } from "../common/stringHelper.ts";
import { i18n } from "../common/translator.ts";
import { toParams, toUrl } from "../common/urlHelper.ts";
import type { ShellWindow } from "../shell/types.ts";
import { placeOfCard } from "./profileWindowManager.ts";
import { sharedObject } from "./sharedObject.ts";
import type { WindowManager, WindowRequest } from "./windowManager.ts";
import { windowKinds } from "./windowManagerKinds.ts";
import { getImgWindowSize } from "./windowManagerPlaces.ts";

type Callback = () => void;
type Titled = { title?: string };
/** A page waits on the channel for what the person chooses. */
type Selector = Partial<Point> & Titled & { cbChannel?: CallbackName; callbackParams?: unknown };
type Picture = Partial<Size> & { msg?: Partial<Size> };
type Drive = { closeCb?: Callback; storeId?: string };
/** Stands in a corner of the screen. */
type Invitation = { params?: object; screen: Display };
type Notice = Partial<Point> & { type: "edit" | "view"; noticeConversation: unknown };
type Authorisation = { bounds?: Partial<Bounds> };
type ForwardedRecord = Titled & { forwardMessage?: Titled };
type FavouriteRecord = { conversationName?: string; conversationName_temp?: string };
type BrowserWindow = {
  params: Partial<Size> & Titled & { bounds?: Partial<Bounds>; browserWinData: unknown };
  closeCb?: Callback;
};

const MOST_BROWSER_WINDOWS = 3;
const TOO_MANY_BROWSER_WINDOWS = -2;

/** What a page can ask of the window manager by name. */
export function operationsFor(asker: ShellWindow, manager: WindowManager) {
  const { openWin } = manager;
  const { t } = i18n;

  const select = (route: KnownRoute, param: Selector) =>
    openWin(route, {
      ...given({ ...param, winId: asker.id }),
      title: param.title,
      option: { x: param.x, y: param.y },
      // The asking page takes the first answer: a choice has come before this.
      onClose: () => {
        const { cbChannel, callbackParams } = param;
        if (cbChannel && !asker.isDestroyed()) asker.send(cbChannel, { data: null, callbackParams });
      },
    });

  return {
    closeWin: manager.closeWin,
    isOpenWithType: manager.isOpenWithType,

    showAboutWin: () => openWin("about"),
    showSettingWin: (data?: object) => openWin("setting", { news: data }),
    showNetworkSettingWin: (params?: object) => openWin("loginSetting", { params }),
    showNoticeWin: () => openWin("editprofile"),
    showNewDeviceCheck: () => openWin("newDeviceCheck"),
    showVerifyRealNameWin: () => openWin("verifyRealName"),
    showUpdateWin: (params?: object) => openWin("updateApplication", { params }),
    showDebugWin: () => openWin("interfaceDebug"),
    showDockerWin: () => openWin("docker"),

    showHistoryWin: ({ param }: { param?: unknown } = {}) => openWin("history", { news: param }),
    showFavoriteWin: ({ closeCb }: { closeCb?: Callback } = {}) => openWin("favorite", { onClose: closeCb }),
    showFavoriteInfoWin: (param: FavouriteRecord) => {
      const { conversationName, conversationName_temp: a } = param;
      return openWin("favoriteInfo", {
        ...given(param),
        title: autoCorp(conversationName || t("{a}的聊天记录", { a }), 35),
      });
    },
    showForwardMsgWin: (param: ForwardedRecord) =>
      openWin("sharehistorymsg", {
        ...given(param),
        title: param.title || autoCorp(param.forwardMessage?.title ?? "", 70),
      }),
    showReadInfoWin: (param: object) => openWin("readInfo", given(param)),
    showEmotionPicker: ({ x, y }: Point) =>
      openWin("emotionPicker", { params: { fromWinId: asker.id }, option: { x, y } }),
    showImgPreviewWin: async ({ param, closeCb }: { param: Picture; closeCb?: Callback }) => {
      const { width, height } = param.msg?.width && param.msg.height ? param.msg : param;
      const size = getImgWindowSize({ width: width || 300, height: height || 400 }, await manager.pointerDisplay());
      return openWin("imgPreview", { ...given({ ...param, width, height }), size, onClose: closeCb });
    },
    showTipsWin: ({ param }: { param: Titled }) =>
      openWin("tipsWin", { ...given({ ...param, winId: asker.id }), title: param.title }),

    showGroupManageWin: ({ conv, closeCb }: { conv: object; closeCb?: Callback }) =>
      openWin("groupmanage", { ...given(conv), onClose: closeCb }),
    showModifyNickName: (params: object) => openWin("modifynicknameingroup", { params }),
    showInviteConfirmWin: (params: object) => openWin("inviteConfirm", { params }),
    showInviteReasonWin: ({ onClose }: { onClose?: Callback } = {}) => openWin("inviteReason", { onClose }),
    showPublicBoard: async (param: Notice) => {
      const { type, x, y, noticeConversation: conv } = param;
      const place = x || y ? { x, y } : {};
      const alwaysOnTop = type === "edit";
      const centre = await manager.centre({ width: 400, height: 600 });
      const updateOptions = { skipTaskbar: true, alwaysOnTop, minWidth: 400, minHeight: 600, x: centre.x, y: centre.y };
      return openWin("notice", {
        params: param,
        option: { ...place, alwaysOnTop },
        // While a notice is written there the page stays as and where it is.
        news: { conv, type, updateOptions: { ...updateOptions, ...place } },
      });
    },

    showProfileWin: async (param: Titled & CardPlace) => {
      const option = await placeOfCard(manager, param, windowKinds.profile);
      return openWin("profile", { ...given(param), title: param.title, option });
    },
    showUnitInfoWin: (params: object) => openWin("unitInfo", { params }),
    showAuthWin: (options: Authorisation) => openWin("authWin", { params: asTexts(options), option: options.bounds }),
    showPassiveAuthWin: ({ params }: { params: Authorisation }) =>
      openWin("authPassiveWin", { params: asTexts(params), option: params.bounds }),
    showContactAddWin: async (options: Authorisation) => {
      await openWin("contactAddWin", { params: asTexts(options), option: options.bounds });
    },

    showContactSelector: ({ param }: { param: Selector }) => select("contactSelector", param),
    showChatSelector: ({ param }: { param: Selector }) => select("chatSelector", param),
    showScreenSelect: ({ param }: { param: Selector }) => select("screenSelect", param),
    showMiniChatSelector: ({ param }: { param: Selector }) => select("miniChatSelector", param),
    showMiniChat: ({ param }: { param: Point }) =>
      openWin("miniChat", { params: param, option: { x: param.x, y: param.y }, isOneOfMany: true }),

    showCaboraSelectWin: ({ closeCb }: Drive = {}) => openWin("caboraSelect", { news: "", onClose: closeCb }),
    showCaboraApplyWin: ({ closeCb, storeId = "" }: Drive = {}) =>
      openWin("caboraApply", { params: { storeId }, news: "", onClose: closeCb }),
    showCaboraApplyingWin: ({ closeCb, storeId = "" }: Drive = {}) =>
      openWin("caboraApplying", { params: { storeId }, news: "", onClose: closeCb }),

    showVoipWin: ({ params, closeCb }: { params: { isMulti?: boolean }; closeCb?: Callback }) =>
      openWin("voip", { params, size: params.isMulti ? { width: 540, height: 650 } : undefined, onClose: closeCb }),
    showVoipInviteWin: ({ params, screen: { bounds } }: Invitation) =>
      openWin("voipNotification", { params, option: { x: bounds.x + bounds.width - 325, y: bounds.y + 30 } }),
    showMeetingInviteWin: ({ params, screen: { bounds } }: Invitation) =>
      openWin("meetingNotification", { params, option: { x: bounds.x + bounds.width - 355, y: bounds.y + 40 } }),
    showRemoteWin: ({ params, closeCb }: { params?: object; closeCb?: Callback }) =>
      openWin("remote", { params, onClose: closeCb }),
    showRemoteCallingWin: ({ params }: { params?: object }) => openWin("remoteCallingWin", { params }),
    showRemoteInviteWin: ({ params, screen: { bounds } }: Invitation) =>
      openWin("remoteInviteWin", {
        params,
        option: { x: bounds.x + bounds.width - 336, y: bounds.y + bounds.height - 260 },
      }),
    showRemoteInviteBarWin: ({ params }: { params?: object }) =>
      openWin("remoteInviteBarWin", { params, isOneOfMany: true }),

    showBrowserWin: async ({ params, closeCb }: BrowserWindow) => {
      const { bounds, browserWinData, title } = params;
      if (countBrowserWindows(0) >= MOST_BROWSER_WINDOWS) return TOO_MANY_BROWSER_WINDOWS;
      countBrowserWindows(1);
      const display = await manager.pointerDisplay();
      const width = Math.min(params.width || bounds?.width || 1000, display.width);
      const height = Math.min(params.height || bounds?.height || 640, display.height);
      const x = Math.round(display.x + (display.width - width) / 2);
      const y = Math.round(display.y + (display.height - height) / 2);
      return openWin("browser", {
        params: { browserWinData },
        title,
        option: { x, y, width, height },
        isOneOfMany: true,
        isCloseControl: true,
        onClose: () => {
          countBrowserWindows(-1);
          closeCb?.();
        },
      });
    },
  };
}

/** Pages forget the count when somebody signs out. */
function countBrowserWindows(more: number): number {
  const shared = sharedObject.browserManagerData;
  shared.waitOpenCount = Math.max(0, (shared.waitOpenCount ?? 0) + more);
  return shared.waitOpenCount;
}

/** Pages get these parameters as they stand in an address. */
const asTexts = (options: object) => toParams(toUrl("", { ...options })) ?? {};

/** The page begins with what it is told when it is there already. */
const given = (param: object): WindowRequest => ({ params: param, news: param });
