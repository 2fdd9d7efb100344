import type { ValueOf } from "./valueOf.ts";

/** Kinds of windows, by which they are opened and found. */
export const WindowType = {
  history: 0,
  readInfo: 1,
  setting: 2,
  about: 3,
  networkSetting: 4,
  favorite: 5,
  groupManage: 6,
  modifyNickname: 7,
  browser: 9,
  /** `login` and `home` are both the main window, with different title bars. */
  login: 10,
  home: 11,
  messageForward: 12,
  publicboard: 13,
  capture: 14,
  newDeviceCheck: 15,
  forwardWin: 16,
  notice: 17,
  debug: 18,
  inviteConfirm: 19,
  inviteReason: 20,
  favoriteInfo: 21,
  profile: 22,
  profileRemark: 23,
  voip: 24,
  notification: 25,
  meetingPop: 28,
  meetingNotification: 29,
  screenSelect: 30,
  auth: 31,
  authPassive: 32,
  imgPreview: 33,
  contactSelector: 34,
  chatSelector: 35,
  dialog: 36,
  trayMessage: 37,
  minichat: 38,
  userUpSelect: 39,
  thirdLogin: 40,
  miniChatSelector: 41,
  updateApplication: 42,
  emotionPicker: 43,
  h5Workbench: 44,
  tabH5App: 45,
  /** For choosing a folder of the drive. */
  caboraSelect: 46,
  verifyRealName: 47,
  docker: 48,
  avatarDetail: 49,
  remote: 50,
  remoteInviteWin: 51,
  remoteCallingWin: 52,
  remoteInviteBarWin: 53,
  showUnitInfo: 54,
  tipsWin: 55,
  meetingProgram: 56,
  /** For asking for access to a file of the drive. It shows the last request. */
  caboraApply: 57,
  main: 100,
} as const;
export type WindowType = ValueOf<typeof WindowType>;

export const WindowAction = {
  open: 0,
  close: 1,
  reSize: 2,
  keepShow: 3,
  hide: 4,
  hideDelay: 5,
  focusOrBlur: 6,
  onWinFocusOrBlur: 7,
  init: 8,
} as const;
export type WindowAction = ValueOf<typeof WindowAction>;

/** Position of the profile card. */
export const profileShowMode = {
  /** At the point of the click. */
  personal: 0,
  /** Beside the main window. */
  memberList: 1,
  /** Beside the pointer. */
  chatListSearch: 2,
} as const;
export type ProfileShowMode = ValueOf<typeof profileShowMode>;

/**
 * The part after "#" in the address of windows that load a page of their own. `pooled` is a prepared window that gets
 * its route later.
 */
export const pageHash = {
  login: "#/login",
  pooled: "#/new",
  dialog: "#/dialog",
  capture: "#/capture",
} as const;

/** Whether the desktop adds a frame. It does not: our pages draw their own title bars. */
export function showWinFrame(): boolean {
  return false;
}
