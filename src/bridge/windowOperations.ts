/*
 * Declares, as types alone, which windows pages can ask the window manager to open, close or
 * query. Each operation maps to a tuple of its arguments, so one table describes both a call's
 * name and its argument list. Most parameter types come from `WindowParams`, which ties a request
 * to what the window's page receives. The table is generic in its callback, and `WindowCalls`
 * fills that in with the form that pages send.
 */
import type { WindowType } from "../common/windowConfig.ts";
import type { CallbackObject } from "./callSpec.ts";
import type { Bounds, Display, Point } from "./geometry.ts";
import type { AuthorisationInvitation, AuthorisationParams, ContactRequestParams } from "./permissionWindows.ts";
import type { ChatSelection, ContactSelection, DocumentChatSelection, Selection } from "./selectors.ts";
import type { NewsOf, WindowParams } from "./windowParams.ts";

/** The window is shown in a corner of this display. */
interface InCorner<Params> {
  params: Params;
  screen: Display;
}

/**
 * Operations of the window manager for pages, with their arguments. A callback is called once, when the window closes.
 */
export interface WindowOperations<Callback> {
  /**
   * The array is the argument list itself, so a call passes several types side by side, or none;
   * `isOpenWithType` takes exactly one.
   */
  closeWin: WindowType[];
  isOpenWithType: [type: WindowType];

  showAboutWin: [];
  showSettingWin: [params?: WindowParams["setting"]];
  showNetworkSettingWin: [params?: WindowParams["loginSetting"]];
  showNoticeWin: [];
  showNewDeviceCheck: [];
  showVerifyRealNameWin: [options?: { closeCb?: Callback }];
  showUpdateWin: [params: WindowParams["updateApplication"]];
  showDebugWin: [];
  showDockerWin: [];

  /**
   * `NewsOf<"history">` resolves to a plain string, the text to search for, because
   * `WindowParams["history"]` has no fields.
   */
  showHistoryWin: [options?: { param?: NewsOf<"history"> }];
  showFavoriteWin: [options?: { closeCb?: Callback }];
  showFavoriteInfoWin: [params: WindowParams["favoriteInfo"]];
  showForwardMsgWin: [params: WindowParams["sharehistorymsg"]];
  showReadInfoWin: [params: WindowParams["readInfo"]];
  showEmotionPicker: [place: Point];
  showImgPreviewWin: [options: { param: WindowParams["imgPreview"]; closeCb?: Callback }];
  /**
   * The page's parameters require `winId`, but the caller leaves it out, so it has to be added
   * before the page gets them.
   */
  showTipsWin: [options: { param: Omit<WindowParams["tipsWin"], "winId"> }];

  /**
   * A variable that holds a whole conversation record also fits this type. Pass a new object with
   * just `conversationId`, or all members of a large group are sent along.
   */
  showGroupManageWin: [options: { conv: WindowParams["groupmanage"]; closeCb?: Callback }];
  showModifyNickName: [params: WindowParams["modifynicknameingroup"]];
  showInviteConfirmWin: [params: WindowParams["inviteConfirm"]];
  showInviteReasonWin: [options?: { onClose?: Callback }];
  showPublicBoard: [params: WindowParams["notice"]];

  showProfileWin: [params: WindowParams["profile"]];
  showUnitInfoWin: [params: WindowParams["unitInfo"]];
  showAuthWin: [options: AuthorisationParams];
  showPassiveAuthWin: [options: InCorner<AuthorisationInvitation>];
  showContactAddWin: [options: ContactRequestParams];

  showContactSelector: [options: { param: ContactSelection }];
  showChatSelector: [options: { param: ChatSelection }];
  showScreenSelect: [options: { param: Selection }];
  showMiniChatSelector: [options: { param: DocumentChatSelection }];
  showMiniChat: [options: { param: WindowParams["miniChat"]; closeCb?: Callback }];

  showCaboraSelectWin: [options?: { closeCb?: Callback }];
  showCaboraApplyWin: [options?: { closeCb?: Callback; storeId?: string }];
  showCaboraApplyingWin: [options?: { closeCb?: Callback; storeId?: string }];

  showVoipWin: [options: { params: WindowParams["voip"]; closeCb?: Callback }];
  showVoipInviteWin: [options: InCorner<WindowParams["voipNotification"]>];
  showMeetingInviteWin: [options: InCorner<WindowParams["meetingNotification"]>];
  showRemoteWin: [options: { params: WindowParams["remote"]; closeCb?: Callback }];
  showRemoteCallingWin: [options: { params: WindowParams["remoteCallingWin"] }];
  showRemoteInviteWin: [options: InCorner<WindowParams["remoteInviteWin"]>];
  showRemoteInviteBarWin: [options: { params: WindowParams["remoteInviteBarWin"] }];
  /** Answers the id of a new window, -2 when there are too many, or nothing when an open window has got another tab. */
  showBrowserWin: [options: { params: WindowParams["browser"] & Partial<Bounds> }];
}

/**
 * Puts a `CallbackObject` wherever an operation takes a callback. In `WindowCalls` every name is
 * optional, so `{ showAboutWin: [] }` is a complete request.
 */
type Asked = WindowOperations<CallbackObject>;

/** The form in which pages ask: names of operations, each with the list of its arguments. */
export type WindowCalls = { [Name in keyof Asked]?: Asked[Name] };
