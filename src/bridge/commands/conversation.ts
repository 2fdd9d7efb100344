import type { ConversationInRow, ConversationRecord } from "../conversation.ts";
import type { ConversationId, MessageId, UserId } from "../ids.ts";
import type { MessageRecord } from "../message.ts";
import type { DepartmentRecord, UserRecord } from "../people.ts";
import type { ChainsOfPerson } from "./profilePeople.ts";

/** Commands about favourites and presence are in the profile's tables. */
export interface ConversationCommands extends ConversationListCommands, ConversationStateCommands, GroupCommands {}

type Conversation = { conversationId: ConversationId };

export interface ConversationListCommands {
  /** "ids" answers in the order of the given ids and leaves out unknown ones. */
  "conversation/getConversations": {
    args: { filterType: "allActive" | "hiddenApp" | "outerActive" | "ids"; conversationIds?: ConversationId[] };
    data: { conversations: ConversationRecord[] };
  };
  "conversation/getAllCollected": { args: void | object; data: { conversations: ConversationRecord[] } };
  "conversation/hasCollectSaasConversation": { args: void | object; data: { result: boolean } };
  "conversation/getConversationUnreadCount": { args: Conversation; data: { unreadCount: number } };
  /**
   * A page has the newest hits first. Without a page size the newest hits come, the oldest first. Without words and
   * sender too, the first message of each day comes, for a calendar.
   */
  "conversation/search": {
    args: MessageSearch | { searchType: "workbench"; keyword: string; appConversationCount: number };
    data: { totalSize?: number; messages?: MessageRecord[]; applicationConversationIdList?: ConversationId[] };
  };
  /** Finds people by names that were pasted, with any separators. */
  "conversation/findOptimumUsers": {
    args: { userNames: string };
    data: { matchUserIds: UserId[]; unMatchStings: string[] };
  };
  "conversation/searchUserAndConver": {
    args: PlaceSearch;
    data: {
      users?: FoundUser[];
      matchItem?: { userId: UserId; frequence: number }[];
      departmentInfos?: ChainsOfPerson[];
      conversations?: ConversationInRow[];
      /** Groups that were found by a member: the person who asks, and the member. */
      conversationUserListMap?: Record<ConversationId, readonly [UserId, MatchedMember]>;
      applicationConversationList?: ConversationInRow[];
      /** Whether there are more conversations than those in the two lists. */
      hasMorePlaces?: boolean;
      departmentList?: DepartmentRecord[];
      serverDepartmentList?: DepartmentRecord[];
      messageConversations?: ConversationInRow[];
      /** One list for each of `messageConversations`. */
      conversationToMessageList?: MessageRecord[][];
      /** Whether there are more messages than the newest ones in this answer. */
      hasMoreMessages?: boolean;
    };
  };
  /**
   * How many hits each conversation has, among all messages that the message manager can find. The one with the newest
   * hit comes first.
   */
  "conversation/countHistory": { args: PlaceSearch; data: { counts: HitCount[] } };
  /**
   * People who have left the conversation, and whose messages are still there to be searched. Whoever has left it
   * themselves gets all who have spoken: they cannot read the list of members.
   */
  "conversation/getFormerSpeakers": { args: Conversation; data: { userIds: UserId[] } };
}

export interface HitCount {
  conversationId: ConversationId;
  count: number;
}

export interface FoundUser extends UserRecord {
  /** Says what was found when the name does not show it. */
  searchUserDesc: string;
  /** The names of their department and those above it, joined by "/". */
  searchUserDepartmetChain: string;
}

export type MatchedMember = Pick<UserRecord, "userId" | "name" | "englishName" | "realName" | "remarkName">;

export interface MessageSearch {
  searchType: "messagesInConver";
  conversationId: ConversationId;
  /** Seconds; 0 is no limit. */
  startTime: number;
  endTime: number;
  senderId?: UserId | number;
  converKeywords?: string[];
  isNeedKeyword: boolean;
  /** From 1. */
  pageIndex?: number;
  pageCount?: number;
}

export interface PlaceSearch {
  searchType: "userAndConversation" | "user" | "department" | "collectionConversation" | "server" | "messageManager";
  keyword?: string;
  userCount?: number;
  conversationCount?: number;
  appConversationCount?: number;
  departmentCount?: number;
  serverSearchType?: 1 | 2;
  startTime?: number;
  endTime?: number;
  isNeedKeyword?: boolean;
  keywords?: { type: "participant" | "groupConversation" | "message" | "file" | "all"; words: string[] }[];
  /** The next ones are for reading on. Only messages of these conversations, */
  conversationIds?: ConversationId[];
  /** and only those older than this one. */
  olderThan?: MessageId;
  /** Only conversations, without the first ones: so many are known. */
  placesFrom?: number;
}

/** State of a conversation that only the person who asks can see. */
export interface ConversationStateCommands {
  "conversation/topConversation": { args: Conversation & { isTop: boolean }; data: void };
  "conversation/blockConversation": { args: Conversation & { isBlocked: boolean }; data: void };
  "conversation/setCollected": { args: Conversation & { isCollect: boolean }; data: void };
  "conversation/markAsUnread": { args: Conversation; data: void };
  /** Takes back the mark alone: what was not seen stays unread. */
  "conversation/takeBackUnreadMark": { args: Conversation; data: void };
  /**
   * With `seenIds` only these messages count as read, and what came before the newest of them stays to be found.
   * `givenUpTo` is the last message up to which the person does not want that. Without either, all is read.
   */
  "conversation/clearConversationUnreadCount": {
    args: Conversation & { seenIds?: readonly MessageId[]; givenUpTo?: MessageId };
    data: void;
  };
  /** Removes the marks for mentions, receipts, important people and waiting invitations. */
  "conversation/clearConfirmInviteMessageCount": { args: Conversation; data: void };
  "conversation/removeConversation": { args: Conversation; data: void };
  /** Moves conversations up that were found by a search or have a new draft. Removed ones come back into the list. */
  "conversation/updateConversationTime": { args: { conversationIds: ConversationId[] }; data: void };
  "conversation/saveModelMessageAndNotify": {
    args: Conversation & { messageContent: string; contentType?: number };
    data: void;
  };
  "conversation/AddUserFreqByConversation": { args: { userId: UserId; sourceType: number }; data: void };
  /** 0 entered, 1 left, 2 begins to type, 3 stops */
  "conversation/setTypingConversationStatus": {
    args: Conversation & { conversationTypingStatus: 0 | 1 | 2 | 3 };
    data: void;
  };
  "conversation/getMemberTypingStatusInConversation": {
    args: Conversation;
    data: { userTypeStatus: { userId: UserId; typeStatus: TypingStatus }[] };
  };
  /** A voice message was heard, or a call record was seen. */
  "conversation/sendReadState": { args: { messageId: MessageId }; data: void };
  /** Answers the words of a voice message. */
  "conversation/convertVoice2Text": { args: { serverId: string }; data: { result: string } };
}

/** 0 stopped, 1 typing, 2 speaking */
export type TypingStatus = 0 | 1 | 2;

type Members = Conversation & { userIds: UserId[] };

/** Changes of a group that hold for all members. A refusal says why. */
export interface GroupCommands {
  "conversation/createConversation": {
    args: { userIds: UserId[]; conversationName: string; otherUserId?: UserId | number };
    data: Conversation;
  };
  "conversation/createConversationByParam": {
    args: { groupName: string; userIdList: UserId[]; saveToContacts: boolean; openNickName: boolean };
    data: Conversation & { roomId: string };
  };
  "conversation/canOpenConversation": {
    args: { userIds: UserId[] };
    data: { conversationId?: ConversationId; userIdList?: UserId[] };
  };
  "conversation/createConversationBeforeVerifyUserId": {
    args: { agentId: string | number; userIds: UserId[]; externalIds?: UserId[] };
    data: { userIdList: UserId[]; msg?: string; userList?: UserId[] };
  };
  "conversation/openFeedback": { args: void | object; data: Conversation };
  "conversation/exchangeRoomIdToChatId": {
    args: { roomId: string; agentId: string | number };
    data: { chatId: string };
  };
  "conversation/exchangeChatIdToRoomId": {
    args: { chatId: string; agentId: string | number; corpId?: string };
    data: Conversation;
  };

  /** This and `allowAddMembers` answer another id when people outside are in another group with all members. */
  "conversation/addConversationMembers": { args: Members; data: Conversation };
  "conversation/removeConversationMembers": { args: Members; data: void };
  "conversation/requestAddMemebers": { args: Members & { reason: string }; data: void };
  "conversation/allowAddMembers": {
    args: Conversation & { requestId: UserId; newMemberIds: UserId[]; serverId: string; ticket: string };
    data: Conversation;
  };
  "conversation/exitGroupConversation": { args: Conversation; data: void };
  "conversation/dismissGroupConversation": { args: Conversation; data: void };
  "conversation/checkConversationLeaveMember": { args: Conversation; data: void };
  "conversation/reportReginedMembers": { args: Members; data: void };
  /** Sorted by `od` in descending order, then by `jt` in ascending order. */
  "profile/getGroupMembersDisplayInfo": {
    args: Conversation;
    data: { users: (UserRecord & { od: number; jt: number })[] };
  };
  "profile/getConversationMembersEmail": { args: Conversation; data: Record<UserId, string> };
  "conversation/getConversationMembersAccount": { args: { userIds: UserId[] }; data: { userStr: string } };

  "conversation/addConversationAdmin": { args: Members; data: void };
  "conversation/removeConversationAdmin": { args: Members; data: void };
  "conversation/changeConversationMaster": { args: Conversation & { newAdminId: UserId }; data: void };
  "conversation/resortConversationMember": { args: Members; data: void };
  "conversation/modifyConversationMemberGapType": {
    args: Members & { disableSendMsg: boolean; isRemove?: boolean };
    data: void;
  };
  "conversation/modifyConversationNickName": { args: Conversation & { nickName: string }; data: void };

  "conversation/updateConversationName": { args: Conversation & { conversationName: string }; data: void };
  "conversation/publishConversationNotice": {
    args: Conversation & { notice: ConversationRecord["notice"] };
    data: void;
  };
  "conversation/changeConversationGag": { args: Conversation & { isOpen: boolean }; data: void };
  /** `isOpen` closes the department's group. */
  "conversation/operationDepartmentConversationTag": { args: Conversation & { isOpen: boolean }; data: void };

  // These answer `ConversationRefusal.unchanged` when nothing had to be changed.

  "conversation/changeConversationForbiddenQuitRoom": { args: Conversation & { isForbid: boolean }; data: void };
  "conversation/changeConversationMasterControl": { args: Conversation & { isMasterControl: boolean }; data: void };
  "conversation/openConversationAddMemberConfir": { args: Conversation & { isOpenConfirm: boolean }; data: void };
  "conversation/openConversationNickName": { args: Conversation & { isOpenNickName: boolean }; data: void };
  "conversation/forbidConversationModifyName": { args: Conversation & { isForbid: boolean }; data: void };
}
