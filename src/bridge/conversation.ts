import type { ConversationStatusEnum, ConversationType } from "../common/codes/conversation.ts";
import type { ConversationId, MessageId, UserId } from "./ids.ts";
import type { MessageAbstract, PageMessage } from "./pageMessage.ts";

/** A conversation as one person sees it. Times are seconds. */
export interface ConversationRecord {
  conversationId: ConversationId;
  /** Only groups that somebody has named have one. All other titles are made from `titleIdList`. */
  name: string;
  isDefaultName: boolean;
  titleIdList: UserId[];
  status: ConversationStatusEnum;
  memberList: ConversationMember[];
  count: number;
  /** The owner of a group; of an application's conversation the application. */
  creatorId: UserId;
  /** Bits of `RoomFlag`. */
  flag: number;
  /** 1: the owner has put the members in order. */
  orderType: number;
  externalType: "none" | "outerConv" | "mvConv";
  isHiddenApp: boolean;
  modifyTime: number;
  unreadCount: number;
  /** Absent when none is. */
  firstUnreadId?: MessageId;
  markUnRead: boolean;
  isStickied: boolean;
  isBlocked: boolean;
  isCollect: boolean;
  lastMessageId: MessageId;
  lastMessageSendTime: number;
  notice: { type: "text"; content: string }[];
  noticeTime: number;
  noticeUserid: UserId;
  /** Important contacts who have unread messages here. */
  importantUsers: UserId[];
  hasAtMe: boolean;
  /** Unread messages that call for this person, by name or with everybody, the oldest first. Of very many the latest. */
  mentionIds: MessageId[];
  hasAtAll: boolean;
  hasRecieptMessage: boolean;
  inviteMsgCount: number;
  isForbidModify: boolean;
  isNotInConversation: boolean;
  isAlreadyExitGroupConversation: boolean;

  // Only of an application's conversation.

  appId?: string;
  iconUrl?: string;
  iconRealUrl?: string;
  homeUrl?: string;

  // What pages add as they learn it.

  conversationType?: ConversationType;
  lastMessage?: PageMessage;
  lastMessageText?: MessageAbstract;
  lastMessageStatus?: PageMessage["sendStatus"];
  /** What stands in the row for each important contact who has written. */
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
 * What a row shows of a conversation. Of thousands of members it has only those who are in the picture or the title;
 * `count` is right all the same, but for applications and robots: these are left out of both.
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
  /** 1: muted. 2: may speak although everybody is muted. */
  gagType: 0 | 1 | 2;
  userType: number;
  isUserDeleted: boolean;
  isMaster?: boolean;
}

/** What lists sort and count by. `chanaged` is new whenever anything about the conversation is. */
export interface TemplateConversation
  extends Pick<
    ConversationRecord,
    "conversationId" | "externalType" | "modifyTime" | "isStickied" | "unreadCount" | "isBlocked" | "conversationType"
  > {
  chanaged: string;
  showHistoryPicker?: boolean;
}
