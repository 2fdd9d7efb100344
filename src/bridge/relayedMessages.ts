import type { OutgoingLink } from "./commands/message.ts";
import type { ContactJump } from "./contactJump.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { PageMessage } from "./pageMessage.ts";
import type { UserRecord } from "./people.ts";
import type { InstallationSettings } from "./settings.ts";

/** A conversation, or a person whose chat may not exist yet. */
export type ChatTarget = { conversationId: ConversationId } | { userId: UserId };

/** Messages of windows to the main one, or to all. The host relays them unchanged. */
export interface RelayedMessages {
  openOtherMsg: [message: Partial<PageMessage>];
  quickLook: [message: Partial<PageMessage>];
  chatListSearchBlur: [];
  copyMsg: [message: Partial<PageMessage>];
  deleteMessages: [messages: PageMessage[]];
  /** Pastes the clipboard into the text box. */
  pasteMsg: [];
  /** Sends the file to each of these chats. The asking window shows the result. */
  sendLogMessage: [targets: ChatTarget[], path: string, asker: WindowId];
  sendLogMessage_showChatListPicker: [path: string];
  /** Sends the link to each of these chats. The asking window shows the result, or the main one if none is named. */
  webViewSendMessage: [targets: ChatTarget[], link: OutgoingLink, asker?: WindowId];
  showNoNetworkTips: [];
  /** Opens a chat with these people. The list includes the person who is signed in. */
  newConversitionByUserCard: [userIds: UserId[]];
  dragDropToConvIdFinish: [takesDrop: boolean];
  refreshContactAfterAccept: [];
  "ipc:isLeftBubleMode": [isOn: boolean];
  "ipc:isShowRemote": [isShown: boolean];
  notificationJumpToConversation: [id: ConversationId];
  changedSendMsgKey: [key: InstallationSettings["sendMessageKey"]];

  jsOpenEnterpriseApp: [app: { agentid?: number | string }];
  createGroupChatClick: [users: Pick<UserRecord, "userId">[]];
  /** Shows a place in the directory. */
  goToContact: [jump: ContactJump];
  /** Opens the page above everything else in the main window. */
  openWebPrompt: [page: { url: string }];
}

export const relayedMessages = [
  "openOtherMsg",
  "quickLook",
  "chatListSearchBlur",
  "copyMsg",
  "deleteMessages",
  "pasteMsg",
  "sendLogMessage",
  "sendLogMessage_showChatListPicker",
  "webViewSendMessage",
  "showNoNetworkTips",
  "newConversitionByUserCard",
  "dragDropToConvIdFinish",
  "refreshContactAfterAccept",
  "notificationJumpToConversation",
] as const satisfies (keyof RelayedMessages)[];

/** Messages that also bring the main window to the front. */
export const showingMessages = [
  "jsOpenEnterpriseApp",
  "createGroupChatClick",
  "goToContact",
  "openWebPrompt",
] as const satisfies (keyof RelayedMessages)[];

/** Changed settings, told to all windows: whoever has a chat open in one of its own goes on there. */
export const settingMessages = [
  "changedSendMsgKey",
  "ipc:isLeftBubleMode",
  "ipc:isShowRemote",
] as const satisfies (keyof RelayedMessages)[];

/** A message to be forwarded, and the conversation that it comes from. */
export interface ForwardingToChats {
  items: ChatTarget[];
  forwardMessage: Partial<PageMessage>;
  /** The message is an application for permission to chat. */
  isForwardChatPermission?: boolean;
  sourceConversationId?: ConversationId;
  /** The chats are not told where the message comes from. */
  emptyForwardSourceConversationId?: boolean;
}

/** The person or conversation that was found, or the reason why there is none. */
export interface Found {
  userId?: UserId;
  conversationId?: ConversationId;
  err?: number;
  msg?: string;
}

/** Messages by which a window has the host change other windows. */
export interface WindowOrderMessages {
  forwordMessageToChat: [forwarding: ForwardingToChats];
  resetCurrentConversation: [found: Found];
  /** Opens the address in this window, or in the main window when there is none. */
  openBlankNewUrlInWorkBench: [id: WindowId | undefined, url: string];
  /** Closes all windows with web applications. */
  closeWorkSpaceWin: [];
  reloadWindowUrl: [target: { id: WindowId; url: string }];
  relaunchApp: [];
  openAutoStart: [];
  closeAutoStart: [];
}
