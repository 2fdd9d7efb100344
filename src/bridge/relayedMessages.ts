import type { OutgoingLink } from "./commands/message.ts";
import type { ContactJump } from "./contactJump.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { PageMessage } from "./pageMessage.ts";
import type { UserRecord } from "./people.ts";
import type { InstallationSettings } from "./settings.ts";

/** A conversation, or a person whose chat may have to be made first. */
export type ChatTarget = { conversationId: ConversationId } | { userId: UserId };

/** What other windows tell the main window. The host hands each on as it is. */
export interface RelayedMessages {
  openOtherMsg: [message: Partial<PageMessage>];
  quickLook: [message: Partial<PageMessage>];
  chatListSearchBlur: [];
  copyMsg: [message: Partial<PageMessage>];
  deleteMessages: [messages: PageMessage[]];
  /** The text box pastes what the clipboard holds. */
  pasteMsg: [];
  /** The file goes to each of them. */
  sendLogMessage: [targets: ChatTarget[], path: string];
  sendLogMessage_showChatListPicker: [path: string];
  showNoNetworkTips: [];
  /** A chat of these people, who include whoever is signed in. */
  newConversitionByUserCard: [userIds: UserId[]];
  dragDropToConvIdFinish: [takesDrop: boolean];
  refreshContactAfterAccept: [];
  "ipc:isLeftBubleMode": [isOn: boolean];
  "ipc:isShowRemote": [isShown: boolean];
  notificationJumpToConversation: [id: ConversationId];
  changedSendMsgKey: [key: InstallationSettings["sendMessageKey"]];

  jsOpenEnterpriseApp: [app: { agentid?: number | string }];
  createGroupChatClick: [users: Pick<UserRecord, "userId">[]];
  webViewSendMessage: [targets: ChatTarget[], link: OutgoingLink];
  /** The directory shows it. */
  goToContact: [jump: ContactJump];
  /** Lies over whatever is open there. */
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
  "showNoNetworkTips",
  "newConversitionByUserCard",
  "dragDropToConvIdFinish",
  "refreshContactAfterAccept",
  "ipc:isLeftBubleMode",
  "ipc:isShowRemote",
  "notificationJumpToConversation",
  "changedSendMsgKey",
] as const satisfies (keyof RelayedMessages)[];

/** The same, where the main window has something to show for it. */
export const showingMessages = [
  "jsOpenEnterpriseApp",
  "createGroupChatClick",
  "webViewSendMessage",
  "goToContact",
  "openWebPrompt",
] as const satisfies (keyof RelayedMessages)[];

/** A message on its way to others, and where it comes from. */
export interface ForwardingToChats {
  items: ChatTarget[];
  forwardMessage: Partial<PageMessage>;
  /** Somebody's application for permission to chat. */
  isForwardChatPermission?: boolean;
  sourceConversationId?: ConversationId;
  /** The chats are not told where it comes from. */
  emptyForwardSourceConversationId?: boolean;
}

/** A person or a conversation that a search has found, or why it has found none. */
export interface Found {
  userId?: UserId;
  conversationId?: ConversationId;
  err?: number;
  msg?: string;
}

/** What windows have the host do with others. */
export interface WindowOrderMessages {
  forwordMessageToChat: [forwarding: ForwardingToChats];
  resetCurrentConversation: [found: Found];
  /** Without a window the main window opens the address. */
  openBlankNewUrlInWorkBench: [id: WindowId | undefined, url: string];
  /** Closes every window that shows a web app. */
  closeWorkSpaceWin: [];
  reloadWindowUrl: [target: { id: WindowId; url: string }];
  relaunchApp: [];
  openAutoStart: [];
  closeAutoStart: [];
}
