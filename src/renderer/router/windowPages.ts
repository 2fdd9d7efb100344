import type { Component } from "vue";
import type { WindowParams, WindowRoute } from "../../bridge/windowParams.ts";

/** Its `params` are what the window is opened with. */
type PageOf<Route extends WindowRoute> = Component & {
  setup?: (props: { params: WindowParams[Route] }, context: never) => unknown;
};
interface PageModule<Route extends WindowRoute> {
  default: PageOf<Route>;
  /** Starts what takes long, such as loading a picture, while the window still takes over the client's state. */
  prepare?: (params: WindowParams[Route]) => void;
}
export type WindowPages = { [Route in WindowRoute]?: () => Promise<PageModule<Route>> };

/** What a window from the pool can show. */
export const windowPages: WindowPages = {
  about: () => import("../pages/about/AboutPage.vue"),
  authWin: () => import("../components/permission/AuthorisationWindow.vue"),
  authPassiveWin: () => import("../components/permission/InvitationWindow.vue"),
  caboraSelect: () => import("../components/drivePicker/DocumentFolderWindow.vue"),
  contactAddWin: () => import("../components/permission/ContactRequestWindow.vue"),
  contactSelector: () => import("../components/memberPicker/ContactSelectorWindow.vue"),
  browser: () => import("../pages/browser/BrowserPage.vue"),
  caboraApply: () => import("../pages/driveAccess/AccessPage.vue"),
  caboraApplying: () => import("../pages/driveAccess/AccessPage.vue"),
  chatSelector: () => import("../components/conversationPicker/ChatSelectorWindow.vue"),
  docker: () => import("../pages/debug/DockerPage.vue"),
  editprofile: () => import("../pages/editProfile/EditProfilePage.vue"),
  emotionPicker: () => import("../components/emotionPicker/EmotionPickerWindow.vue"),
  favorite: () => import("../pages/favourites/FavouritesPage.vue"),
  favoriteInfo: () => import("../pages/favourites/FavouritePage.vue"),
  history: () => import("../pages/history/HistoryWindow.vue"),
  groupmanage: () => import("../pages/groupManage/GroupManage.vue"),
  imgPreview: () => import("../pages/imgPreview/ImgPreview.vue"),
  inviteConfirm: () => import("../pages/invitations/InviteConfirmView.vue"),
  inviteReason: () => import("../pages/invitations/InviteReasonView.vue"),
  interfaceDebug: () => import("../pages/debug/DebugPage.vue"),
  loginSetting: () => import("../pages/login/loginSetting/LoginSettingPage.vue"),
  verifyRealName: () => import("../components/permission/RealNameWindow.vue"),
  meetingNotification: () => import("../pages/meetingNotice/MeetingNotice.vue"),
  meetingProgram: () => import("../pages/voip/CallWindow.vue"),
  miniChat: () => import("../pages/miniChat/MiniChat.vue"),
  miniChatSelector: () => import("../components/conversationPicker/MiniChatSelector.vue"),
  modifynicknameingroup: () => import("../pages/modifyNickname/ModifyNicknameView.vue"),
  newDeviceCheck: () => import("../pages/newDevices/NewDevicesPage.vue"),
  notice: () => import("../pages/notice/NoticePage.vue"),
  profile: () => import("../components/profileCard/CardWindow.vue"),
  remote: () => import("../pages/remote/ControllerWindow.vue"),
  remoteCallingWin: () => import("../pages/remote/CallingWindow.vue"),
  remoteInviteBarWin: () => import("../pages/remote/ControlledBar.vue"),
  remoteInviteWin: () => import("../pages/remote/InvitationWindow.vue"),
  screenSelect: () => import("../pages/screenSelect/ScreenSelectPage.vue"),
  setting: () => import("../pages/settings/SettingsPage.vue"),
  sharehistorymsg: () => import("../pages/forwardedRecord/RecordWindow.vue"),
  tipsWin: () => import("../components/tipsWin/TipsWin.vue"),
  trayMessage: () => import("../pages/trayMessage/TrayMessageWindow.vue"),
  updateApplication: () => import("../pages/update/UpdatePage.vue"),
  voip: () => import("../pages/voip/CallWindow.vue"),
  voipNotification: () => import("../pages/voip/notification/IncomingCall.vue"),
  unitInfo: () => import("../components/profileCard/UnitWindow.vue"),
};
