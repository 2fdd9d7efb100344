import type { WindowOption } from "../bridge/windowOption.ts";
import type { WindowRoute } from "../bridge/windowParams.ts";
import { defaultValue } from "../common/layout.ts";
import { i18n } from "../common/translator.ts";
import { WindowType } from "../common/windowConfig.ts";
import type { Showing } from "./logicWindowFactory.ts";

/** The options that all windows of a kind have in common. */
export interface WindowKind extends Omit<WindowOption, "title"> {
  /**
   * Only one window of each type is open at a time. Windows for contact requests are never looked up, so their type is
   * no `WindowType`.
   */
  type: WindowType | "contactAdd";
  /** The title, or the program's name if there is none. */
  title?: () => string;
  width: number;
  height: number;
  /** "inactive" windows open without taking the focus, because the person may be typing elsewhere. */
  showing?: Exclude<Showing, "active">;
}

const { t } = i18n;
const { mainWinSize } = defaultValue;
const [updateWidth, updateHeight] = defaultValue.updateApplication;
const fixed = { resizable: false };
/** Of calls and meetings: whoever talks to somebody is not to lose them by changing the workspace. */
const ofCalls = { isEverywhere: true };
const corner = { resizable: false, alwaysOnTop: true, skipTaskbar: true };
/** Small windows that belong to the main window and need no entry in the task bar. */
const ofMain = { skipTaskbar: true, aboveMain: true };
const ringing = { ...corner, ...ofCalls, showing: "inactive" } as const;
const onTop = { alwaysOnTop: true };
const atLeast = (width: number, height: number) => ({ width, height, minWidth: width, minHeight: height });

/** The kinds of windows, by the name of the page that they show. */
export const windowKinds = {
  about: { type: WindowType.about, width: 460, height: 370, ...fixed },
  setting: {
    type: WindowType.setting,
    title: () => t("设置"),
    width: 582,
    height: 542,
    ...fixed,
  },
  loginSetting: { type: WindowType.networkSetting, width: 540, height: 460, ...fixed },
  editprofile: {
    type: WindowType.notice,
    title: () => t("编辑个人信息"),
    width: 524,
    height: process.platform === "darwin" ? 560 : 584,
    ...fixed,
  },
  newDeviceCheck: { type: WindowType.newDeviceCheck, title: () => t("申请登录新设备"), width: 420, height: 420 },
  verifyRealName: {
    type: WindowType.verifyRealName,
    title: () => t("实名认证"),
    width: 400,
    height: 200,
    ...fixed,
    ...ofMain,
  },
  updateApplication: { type: WindowType.updateApplication, ...atLeast(updateWidth, updateHeight), ...fixed },
  interfaceDebug: { type: WindowType.debug, width: 1000, height: 600 },
  docker: { type: WindowType.docker, width: 400, height: 600 },

  history: {
    type: WindowType.history,
    title: () => t("消息管理器"),
    ...atLeast(mainWinSize.width, mainWinSize.height),
  },
  favorite: { type: WindowType.favorite, title: () => t("收藏"), ...atLeast(600, 600) },
  favoriteInfo: { type: WindowType.favoriteInfo, ...atLeast(400, 476) },
  sharehistorymsg: { type: WindowType.forwardWin, ...atLeast(600, 720), ...fixed },
  imgPreview: {
    type: WindowType.imgPreview,
    title: () => t("图片预览"),
    ...atLeast(300, 400),
  },
  readInfo: {
    type: WindowType.readInfo,
    title: () => t("回执详情"),
    width: 360,
    height: 560,
    alwaysOnTop: true,
  },
  emotionPicker: { type: WindowType.emotionPicker, width: 500, height: 304, ...fixed, alwaysOnTop: true },
  trayMessage: { type: WindowType.trayMessage, width: 220, height: 342, ...corner },
  tipsWin: {
    type: WindowType.tipsWin,
    width: 200,
    height: 42,
    ...fixed,
    ...onTop,
    showing: "hidden",
    skipTaskbar: true,
  },

  groupmanage: {
    type: WindowType.groupManage,
    title: () => t("群管理"),
    width: 580,
    height: 510,
    ...fixed,
  },
  modifynicknameingroup: {
    type: WindowType.modifyNickname,
    title: () => t("设置群昵称"),
    width: 360,
    height: 200,
    ...fixed,
    ...ofMain,
  },
  notice: {
    type: WindowType.publicboard,
    title: () => t("群公告"),
    ...atLeast(400, 600),
    ...ofMain,
  },
  inviteConfirm: { type: WindowType.inviteConfirm, title: () => t("邀请详情"), width: 360, height: 360, ...fixed },
  inviteReason: {
    type: WindowType.inviteReason,
    title: () => t("提示"),
    width: 360,
    height: 224,
    ...fixed,
    ...ofMain,
  },

  profile: { type: WindowType.profile, width: 320, height: 350, ...onTop, showing: "hidden" },
  unitInfo: { type: WindowType.showUnitInfo, width: 500, height: 560, ...fixed, ...ofMain },
  authWin: { type: WindowType.auth, width: 300, height: 273, ...fixed },
  authPassiveWin: { type: WindowType.authPassive, width: 400, height: 180, ...fixed, showing: "inactive" },
  contactAddWin: { type: "contactAdd", width: 400, height: 200 },

  contactSelector: {
    type: WindowType.contactSelector,
    title: () => t("选择联系人"),
    width: 602,
    height: 562,
    ...fixed,
    ...onTop,
  },
  chatSelector: {
    type: WindowType.chatSelector,
    title: () => t("选择聊天"),
    width: 602,
    height: 562,
    ...onTop,
  },
  screenSelect: {
    type: WindowType.screenSelect,
    title: () => t("屏幕共享选择"),
    width: 730,
    height: 560,
    ...fixed,
    ...onTop,
    ...ofCalls,
  },
  miniChat: { type: WindowType.minichat, width: 340, height: 460, ...onTop },
  miniChatSelector: { type: WindowType.miniChatSelector, width: 300, height: 450, ...onTop },

  caboraSelect: {
    type: WindowType.caboraSelect,
    title: () => t("Notaro选择默认保存路径"),
    width: 560,
    height: 620,
    ...fixed,
  },
  caboraApply: {
    type: WindowType.caboraApply,
    title: () => t("申请权限"),
    width: 400,
    height: 412,
    ...fixed,
  },
  caboraApplying: {
    type: WindowType.caboraApply,
    title: () => t("申请权限"),
    width: 400,
    height: 250,
    ...fixed,
  },

  voip: { type: WindowType.voip, title: () => t("通话中"), width: 360, height: 640, ...fixed, ...ofCalls },
  voipNotification: { type: WindowType.notification, width: 315, height: 137, ...ringing },
  meetingProgram: {
    type: WindowType.meetingProgram,
    title: () => t("会议"),
    width: 900,
    height: 640,
    minWidth: 560,
    minHeight: 480,
    ...ofCalls,
  },
  meetingNotification: { type: WindowType.meetingNotification, width: 315, height: 194, ...ringing },
  remote: { type: WindowType.remote, ...atLeast(1000, 600), ...ofCalls },
  remoteCallingWin: {
    type: WindowType.remoteCallingWin,
    title: () => t("远程协助"),
    width: 400,
    height: 240,
    ...fixed,
    ...ofCalls,
  },
  remoteInviteWin: { type: WindowType.remoteInviteWin, width: 286, height: 210, ...ringing },
  remoteInviteBarWin: {
    type: WindowType.remoteInviteBarWin,
    width: 400,
    height: 40,
    alwaysOnTop: true,
    skipTaskbar: true,
    ...ofCalls,
    showing: "inactive",
  },
  browser: { type: WindowType.browser, width: 1000, height: 640, minWidth: 960, minHeight: 600 },
} satisfies Record<WindowRoute, WindowKind>;
