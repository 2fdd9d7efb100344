import type { ConversationRecord } from "./conversation.ts";
import type { ConversationId } from "./ids.ts";

export interface MessageNotice {
  title: string;
  body: string;
  /** The desktop makes no sound of its own: the page plays ours. */
  silent: true;
}

/** A conversation in which somebody was told of a message and has not read it. */
export interface TrayMessage
  extends Pick<ConversationRecord, "conversationId" | "unreadCount">,
    Partial<Pick<ConversationRecord, "conversationType" | "externalType" | "hasAtMe" | "hasAtAll">>,
    Pick<MessageNotice, "title" | "body"> {}

/** How the main window has the host call for somebody who does not look at it. */
export interface AttentionMessages {
  /** One notice stands for each conversation. A click on it opens the conversation. */
  pushNotification: [notice: MessageNotice, id: ConversationId];
  /** In place of the one for the same conversation, which goes when nothing in it is unread. */
  addTrayMessage: [entry: TrayMessage | { conversationId: ConversationId; unreadCount: 0 }];
  /** Nothing calls for anybody any more. */
  clearTrayMessage: [];
  getTrayMessage: [];
}

/** What the list beside the tray's icon hears. */
export interface TrayListMessages {
  getTrayMessage: [waiting: TrayMessage[]];
  updateTrayMessage: [waiting: TrayMessage[]];
  /** Its window is shown again. */
  show: [];
}
