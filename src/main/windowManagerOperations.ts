import type { Selection } from "../bridge/selectors.ts";
import type { WindowOperations } from "../bridge/windowOperations.ts";
import type { AsTexts } from "../bridge/windowParams.ts";
import { CODE } from "../common/codes/permission.ts";
import { getImgWindowSize } from "../common/pictureWindow.ts";
import { autoCorp } from "../common/stringHelper.ts";
import { i18n } from "../common/translator.ts";
import { toParams, toUrl } from "../common/urlHelper.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { BrowserWindows } from "./browserWindows.ts";
import { meetingNotices } from "./meetingNotices.ts";
import type { ProfileWindows } from "./profileWindowManager.ts";
import { sharedObject } from "./sharedObject.ts";
import type { WindowManager } from "./windowManager.ts";

export type Operations = {
  [Name in keyof WindowOperations<() => void>]: (...args: WindowOperations<() => void>[Name]) => unknown;
};

interface Surroundings {
  manager: WindowManager;
  cards: ProfileWindows;
  browsers: BrowserWindows;
}

/** The window manager's operations that pages can call by name. */
export function operationsFor(asker: ShellWindow, { manager, cards, browsers }: Surroundings): Operations {
  const { openWin } = manager;
  const { t } = i18n;

  /** Sends a default answer when a window closes. If the person has answered before, the page ignores it. */
  const answer: ShellWindow["send"] = (...message) => {
    if (!asker.isDestroyed()) asker.send(...message);
  };

  const select = <Request extends Selection>(param: Request) => ({
    params: { ...param, winId: asker.id },
    title: param.title,
    option: { x: param.x, y: param.y },
    closesWith: asker,
    onClose: () => {
      const { cbChannel, callbackParams } = param;
      if (cbChannel) answer(cbChannel, { data: null, callbackParams });
    },
  });

  return {
    closeWin: manager.closeWin,
    isOpenWithType: manager.isOpenWithType,

    showAboutWin: () => openWin("about"),
    showSettingWin: (params = {}) => openWin("setting", { params }),
    showNetworkSettingWin: (params = {}) => openWin("loginSetting", { params }),
    showNoticeWin: () => openWin("editprofile"),
    showNewDeviceCheck: () => openWin("newDeviceCheck"),
    showVerifyRealNameWin: ({ closeCb } = {}) => openWin("verifyRealName", { onClose: closeCb }),
    showUpdateWin: (params) => openWin("updateApplication", { params }),
    showDebugWin: () => openWin("interfaceDebug"),
    showDockerWin: () => openWin("docker"),

    showHistoryWin: ({ param } = {}) => openWin("history", { news: param }),
    showFavoriteWin: ({ closeCb } = {}) => openWin("favorite", { onClose: closeCb }),
    showFavoriteInfoWin: (params) => {
      const { conversationName, conversationName_temp: a } = params;
      return openWin("favoriteInfo", {
        params,
        title: autoCorp(conversationName || t("{a}的聊天记录", { a }), 35),
      });
    },
    showForwardMsgWin: (params) =>
      openWin("sharehistorymsg", {
        params,
        title: params.title || autoCorp(params.forwardMessage?.title ?? "", 70),
      }),
    showReadInfoWin: (params) => openWin("readInfo", { params }),
    showEmotionPicker: ({ x, y }) => openWin("emotionPicker", { params: { fromWinId: asker.id }, option: { x, y } }),
    showImgPreviewWin: async ({ param, closeCb }) => {
      const { width, height } = param.msg?.width && param.msg.height ? param.msg : param;
      const { bounds: display } = await manager.pointerDisplay();
      const size = getImgWindowSize({ width: width || 300, height: height || 400 }, display);
      return openWin("imgPreview", { params: { ...param, width, height }, size, onClose: closeCb });
    },
    showTipsWin: ({ param }) => openWin("tipsWin", { params: { ...param, winId: asker.id }, title: param.title }),

    showGroupManageWin: ({ conv, closeCb }) => openWin("groupmanage", { params: conv, onClose: closeCb }),
    showModifyNickName: (params) => openWin("modifynicknameingroup", { params }),
    showInviteConfirmWin: (params) => openWin("inviteConfirm", { params }),
    showInviteReasonWin: ({ onClose } = {}) => openWin("inviteReason", { news: "", onClose }),
    showPublicBoard: async (params) => {
      const { type, x, y, noticeConversation: conv } = params;
      const place = x || y ? { x, y } : {};
      const alwaysOnTop = type === "edit";
      const centre = await manager.centre({ width: 400, height: 600 });
      const updateOptions = { skipTaskbar: true, alwaysOnTop, minWidth: 400, minHeight: 600, x: centre.x, y: centre.y };
      return openWin("notice", {
        params,
        option: { ...place, alwaysOnTop },
        // While a notice is being written, its page keeps its content and place.
        news: { conv, type, updateOptions: { ...updateOptions, ...place } },
      });
    },

    showProfileWin: (params) => cards.open(asker, params),
    showUnitInfoWin: (params) => openWin("unitInfo", { params }),
    showAuthWin: (options) =>
      openWin("authWin", {
        params: asTexts(options),
        option: options.bounds,
        onClose: () => answer("onAuthCallback", CODE.authCanceled, options.request),
      }),
    showPassiveAuthWin: ({ params }) => {
      // An invitation is not shown while an authorisation or another invitation is open.
      if (sharedObject.permission.authing !== 0) return undefined;
      sharedObject.permission.authing = 2;
      return openWin("authPassiveWin", { params: asTexts(params), option: params.bounds });
    },
    showContactAddWin: async (options) => {
      await openWin("contactAddWin", {
        params: asTexts(options),
        option: options.bounds,
        onClose: () => answer("onAddContactCallback", { code: CODE.addCanceled }, options.request),
      });
    },

    showContactSelector: ({ param }) => openWin("contactSelector", select(param)),
    showChatSelector: ({ param }) => openWin("chatSelector", select(param)),
    showScreenSelect: ({ param }) => openWin("screenSelect", select(param)),
    showMiniChatSelector: ({ param }) => openWin("miniChatSelector", select(param)),
    showMiniChat: ({ param, closeCb }) =>
      openWin("miniChat", {
        params: param,
        option: { x: param.x, y: param.y },
        isOneOfMany: true,
        onClose: closeCb,
      }),

    showCaboraSelectWin: ({ closeCb } = {}) => openWin("caboraSelect", { news: "", onClose: closeCb }),
    showCaboraApplyWin: ({ closeCb, storeId = "" } = {}) =>
      openWin("caboraApply", { params: { storeId }, onClose: closeCb }),
    showCaboraApplyingWin: ({ closeCb, storeId = "" } = {}) =>
      openWin("caboraApplying", { params: { storeId }, onClose: closeCb }),

    showVoipWin: ({ params, closeCb }) =>
      openWin("voip", { params, size: params.isMulti ? { width: 540, height: 650 } : undefined, onClose: closeCb }),
    showVoipInviteWin: ({ params, screen: { bounds } }) =>
      openWin("voipNotification", { params, option: { x: bounds.x + bounds.width - 325, y: bounds.y + 30 } }),
    showMeetingInviteWin: ({ params, screen: { bounds } }) =>
      meetingNotices.open(bounds, (place, onClose) =>
        openWin("meetingNotification", { params, option: place, isOneOfMany: true, onClose }),
      ),
    showRemoteWin: ({ params, closeCb }) => {
      // It opens when the other person agrees. Whoever writes elsewhere by then would write on the other computer.
      const showing = asker.isFocused() ? undefined : "late";
      return openWin("remote", { params, onClose: closeCb, showing });
    },
    showRemoteCallingWin: ({ params }) => openWin("remoteCallingWin", { params }),
    showRemoteInviteWin: ({ params, screen: { bounds } }) =>
      openWin("remoteInviteWin", {
        params,
        option: { x: bounds.x + bounds.width - 336, y: bounds.y + bounds.height - 260 },
      }),
    showRemoteInviteBarWin: ({ params }) => openWin("remoteInviteBarWin", { params, isOneOfMany: true }),

    showBrowserWin: ({ params }) => browsers.show(params),
  };
}

/** These pages expect their parameters as texts, as in an address. */
const asTexts = <Options extends object>(options: Options) => toParams(toUrl("", options)) as AsTexts<Options>;
