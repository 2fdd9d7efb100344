import type { ConversationRecord } from "./conversation.ts";
import type { ConversationId } from "./ids.ts";

export interface MessageNotice {
  title: string;
  body: string;
  /** The desktop plays no sound, because the page plays one. */
  silent: true;
}

/** A conversation with an unread message that the person was told of. */
export interface TrayMessage
  extends Pick<ConversationRecord, "conversationId" | "unreadCount">,
    Partial<Pick<ConversationRecord, "conversationType" | "externalType" | "hasAtMe" | "hasAtAll">>,
    Pick<MessageNotice, "title" | "body"> {}

/** Messages by which the main window has the host notify a person who does not look at it. */
export interface AttentionMessages {
  /** One notice stands for each conversation. A click on it opens the conversation. */
  pushNotification: [notice: MessageNotice, id: ConversationId];
  /**
   * Replaces the entry of the same conversation. Without a message the entry is removed, because everything is read.
   */
  addTrayMessage: [entry: TrayMessage | { conversationId: ConversationId; unreadCount: 0 }];
  /** Removes all entries. */
  clearTrayMessage: [];
  getTrayMessage: [];
}

/** Messages for the list beside the tray's icon. */
export interface TrayListMessages {
  getTrayMessage: [waiting: TrayMessage[]];
  updateTrayMessage: [waiting: TrayMessage[]];
  /** The window of the list is shown again. */
  show: [];
}
