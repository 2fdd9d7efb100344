import type { ConversationStatusEnum, ConversationType } from "../common/codes/conversation.ts";
import type { ConversationId, MessageId, UserId } from "./ids.ts";
import type { MessageAbstract, PageMessage } from "./pageMessage.ts";

/** A conversation as one person sees it. Times are seconds. */
export interface ConversationRecord {
  conversationId: ConversationId;
  /** Empty unless somebody has named the group. All other titles are made from `titleIdList`. */
  name: string;
  isDefaultName: boolean;
  titleIdList: UserId[];
  status: ConversationStatusEnum;
  memberList: ConversationMember[];
  count: number;
  /** The owner of a group, or the application of an application's conversation. */
  creatorId: UserId;
  /** Bits of `RoomFlag`. */
  flag: number;
  /** 1: the owner has sorted the members. */
  orderType: number;
  externalType: "none" | "outerConv" | "mvConv";
  isHiddenApp: boolean;
  modifyTime: number;
  unreadCount: number;
  /** Empty when everything is read, also if the person has marked the conversation as unread. */
  firstUnreadId?: MessageId | "";
  /**
   * How many messages in a row were never seen although newer ones were. Of several such stretches this is the latest.
   * `unreadCount` has what came after all that was seen.
   */
  missedCount?: number;
  /** The first of them, if there are any. */
  firstMissedId?: MessageId;
  markUnRead: boolean;
  isStickied: boolean;
  isBlocked: boolean;
  isCollect: boolean;
  lastMessageId: MessageId;
  lastMessageSendTime: number;
  notice: { type: "text"; content: string }[];
  noticeTime: number;
  noticeUserid: UserId;
  /** Important contacts with unread messages in this conversation. */
  importantUsers: UserId[];
  hasAtMe: boolean;
  /**
   * Messages that mention this person or everybody and were never seen, the oldest first. If there are very many, only
   * the latest.
   */
  mentionIds: MessageId[];
  hasAtAll: boolean;
  hasRecieptMessage: boolean;
  /** Messages that want a receipt and were never seen, the oldest first. */
  receiptIds?: MessageId[];
  inviteMsgCount: number;
  isForbidModify: boolean;
  isNotInConversation: boolean;
  isAlreadyExitGroupConversation: boolean;

  // Only for an application's conversation.

  appId?: string;
  iconUrl?: string;
  iconRealUrl?: string;
  homeUrl?: string;

  // Added by pages when they know it.

  conversationType?: ConversationType;
  lastMessage?: PageMessage;
  lastMessageText?: MessageAbstract;
  lastMessageStatus?: PageMessage["sendStatus"];
  /** The newest message that was seen here, if the engine still counted it as unread when the person turned away. */
  seenTo?: MessageId;
  /** What the row shows for each important contact who has written. */
  vipInfos?: string[] | null;
  appInfo?: { appId: string; appOpenId?: number; appName: string; iconUrl: string; iconRealUrl: string };
  avatars?: string;
  conversationAvatars?: string[];
  convcorpname?: string;
  gender?: number;
  localAvatar?: string;
  draftContent?: unknown;
  draftContents?: unknown[];
  draftText?: string;
  isFolderConv?: boolean;
}

/**
 * What a row shows of a conversation. Of a large group it holds only the members in the picture and the title. `count`
 * is the number of all members without applications and robots.
 */
export interface ConversationInRow
  extends Pick<
      ConversationRecord,
      | "conversationId"
      | "name"
      | "isDefaultName"
      | "titleIdList"
      | "count"
      | "creatorId"
      | "flag"
      | "externalType"
      | "isNotInConversation"
    >,
    Partial<
      Pick<ConversationRecord, "isCollect" | "appId" | "iconUrl" | "appInfo" | "conversationType" | "convcorpname">
    > {
  memberList: MemberInRow[];
}

export type MemberInRow = Pick<ConversationMember, "userId" | "nickName" | "userType" | "isUserDeleted">;

export interface ConversationMember {
  userId: UserId;
  nickName: string;
  isAdmin: boolean;
  /** 1: may not write. 2: may write although everybody else is muted. */
  gagType: 0 | 1 | 2;
  userType: number;
  isUserDeleted: boolean;
  isMaster?: boolean;
}

/**
 * The fields by which lists are sorted and counted. `chanaged` gets a new value with every change of the conversation.
 */
export interface TemplateConversation
  extends Pick<
    ConversationRecord,
    "conversationId" | "externalType" | "modifyTime" | "isStickied" | "unreadCount" | "isBlocked" | "conversationType"
  > {
  chanaged: string;
  /** How many messages that mention this person were never seen. */
  mentionCount?: number;
  showHistoryPicker?: boolean;
}
