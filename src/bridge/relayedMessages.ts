import type { WindowId } from "./ids.ts";

/** What other windows tell the main window. The host hands each on as it is. */
export const relayedMessages = [
  "openOtherMsg",
  "quickLook",
  "chatListSearchBlur",
  "copyMsg",
  "deleteMessages",
  "pasteMsg",
  "sendLogMessage",
  "sendLogMessage_showChatListPicker",
  "showNoNetworkTips",
  "newConversitionByUserCard",
  "dragDropToConvIdFinish",
  "refreshContactAfterAccept",
  "ipc:isLeftBubleMode",
  "ipc:isShowRemote",
  "notificationJumpToConversation",
] as const;

/** The same, where the main window has something to show for it. */
export const showingMessages = ["jsOpenEnterpriseApp", "createGroupChatClick", "webViewSendMessage"] as const;

type RelayedName = (typeof relayedMessages)[number] | (typeof showingMessages)[number];

export interface WindowMessages extends Record<RelayedName, unknown[]> {
  forwordMessageToChat: [items: unknown];
  resetCurrentConversation: [conversation: unknown];
  /** Without a window the main window opens the address. */
  openBlankNewUrlInWorkBench: [id: WindowId | undefined, url: string];
  /** Closes every window that shows a web app. */
  closeWorkSpaceWin: [];
  reloadWindowUrl: [target: { id: WindowId; url: string }];
  relaunchApp: [];
  openAutoStart: [];
  closeAutoStart: [];
}
