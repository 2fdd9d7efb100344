import type { CollectionType, ContentType, FileStatus, MessageSource } from "../common/codes/message.ts";
import type { LeftOut } from "../common/largeRecords.ts";
import type { ConversationId, MessageId, UserId } from "./ids.ts";
import type { ArticlesContent, MemberCompany, MessageContent, MessageFields } from "./message.ts";
import type { CorpRecord, ExternalFieldSetting, UserRecord } from "./people.ts";

/** An object with the fields of all members of a union. */
type Flat<Union> = {
  [Key in Union extends unknown ? keyof Union : never]?: Union extends { [K in Key]?: infer Value } ? Value : never;
};

type AnyContent = Omit<
  Flat<MessageContent>,
  keyof MessageFields | "contentType" | "richMessage" | "forwardMessage" | "cabora" | "articles"
>;

/** A message as pages use it: of any kind, with fields that pages add. */
export interface PageMessage extends MessageFields, AnyContent {
  contentType: ContentType;
  richMessage?: RichTextItem[];
  forwardMessage?: PageForwardedRecord;
  /** The number of the article, where each article of a message is listed by itself. */
  articleIndex?: number;
  articles?: (ArticlesContent["articles"][number] & { previewImagePath?: string })[];
  cabora?: Partial<Record<"storeId" | "encryKey" | "row1" | "row2" | "row3" | "fileId" | "spaceId" | "destId", string>>;
  /** The first lines of notices from drive and document service. */
  row1?: string;
  userName?: string;
  /** Only set for messages of the service. */
  content?: string;
  tipsTitle?: string;
  msg?: string;
  confirmTips?: string;
  /** The safety check has failed. */
  checkFileFailed?: boolean;
  /** Only inside a forwarded record: the id by which its file is checked. */
  fileCheckMesasgeId?: MessageId;
  // Only for a file that is sent directly from device to device.
  sendDeviceId?: string;
  recieveDeviceId?: string;
  selfDeviceId?: string;
  /** Only for entries in a list of files. 0: a file, 1: a picture, 3: a video. */
  messageType?: number;
  /** Rules between networks do not apply to this message. */
  isNativeSendMessage?: boolean;

  uniqid?: string;
  /** The number of the file inside a forwarded record. */
  fileIndex?: number;
  isSelf?: boolean;
  sendUser?: Partial<UserRecord>;
  msgStr?: string;
  /** The positions of mentioned names in `msgStr`. */
  mentions?: { userId: UserId | "0"; from: number; to: number }[];
  originalStr?: string;
  sendTimeStr?: string;
  /** The message shows its time, because nothing was written for a while before it. */
  showsTime?: boolean;
  searchTags?: SearchTags;
  isReadMode?: boolean;
  isEnterNeedReadMode?: boolean;
  isReceipt?: boolean;
  hasConfirm?: boolean;
  isNetworkLimited?: boolean;
  isChecked?: boolean;
  fileExt?: string;
  fileStatus?: FileStatus | "";
  fileLocalPath?: string;
  imageLocalPath?: string;
  fileSizeStr?: string;
  // Local paths of a card's pictures.
  msgPreviewImg?: string;
  previewImagePath?: string;
  cardImagePath?: string;
  imageTextAreaPath?: string;
  avatarLocalPath?: string;
  /** The person on a personal card, and the fields that they show to other companies. */
  userInfo?: UserRecord;
  externalFieldSetting?: ExternalFieldSetting;
  msgItemWidth?: number;
  msgItemHeight?: number;
  msgErrorStr?: string;
  /** 1001: several messages that were dragged or copied together. */
  innerCustomCopy?: number;
  /** 1: a line that the page has made, and that is not stored. */
  needDelete?: number;
  corpany?: CorpRecord;
  corpanyName?: string;
}

/** Searched words: "all" everywhere, "chat" in texts, "file" in file names. */
export type SearchTags = Partial<Record<"all" | "chat" | "file", string[]>>;

/** An entry in a list of files: the message, or those fields of it that the engine's list has. */
export interface PageFile extends Omit<Partial<PageMessage>, "fileId"> {
  messageId: MessageId;
  fileId?: string | { ownerId: MessageId; index: number };
}

/** Changed fields of one message, which is named by `uniqid` or by its ids. */
export interface MsgKvsUpdate {
  uniqid?: string;
  messageId?: MessageId;
  conversationId?: ConversationId;
  /** For other windows: also changes every message with this file. */
  fileId?: string;
  /** The list that shows the message. Without it, the open conversation. */
  source?: MessageSource;
  kvs: Partial<PageMessage>;
  /** The change comes from another window and is not sent on. */
  isWatcher?: boolean;
}

export type RichTextItem =
  | { text: string }
  /** The name of a face in square brackets, or an emoji. */
  | { emotion: string }
  /** The user id "0" stands for everybody. */
  | { atUserId: UserId | "0"; atUserName?: string };

export interface PageForwardedRecord {
  title: string;
  count: number;
  /** The record shows old messages to new members. */
  isShareHistory: boolean;
  messages: PageForwardedMessage[];
  /** Set when a large record has only its first messages. `withWholeRecords` loads the others. */
  leftOut?: LeftOut;
}

/** The sender has an id in the own network or in the cloud service, or only a name. */
export interface PageForwardedMessage extends Partial<PageMessage> {
  type?: number;
  time?: number;
  uin?: string;
  saasUin?: string;
  from?: string;
  avatarUrl?: string;
  showConvNickName?: boolean;
}

/** An entry of the open chat's list. `chanaged` gets a new value with every change of the message. */
export interface TemplateMessage
  extends Pick<
    PageMessage,
    | "messageId"
    | "conversationId"
    | "sendTime"
    | "serverId"
    | "recordType"
    | "contentType"
    | "isChecked"
    | "isSaasMessage"
    | "cabora"
    | "sendStatus"
    | "sequence"
  > {
  uniqid: string;
  chanaged: string;
}

/** A message in one line, for the row of a conversation, a notice or a search hit. */
export interface MessageAbstract {
  /** Plain text. It begins with a colon when the sender's name is shown before it. */
  text?: string;
  /** The person whose name is shown before the text. */
  userid?: UserId;
  /** The name of the conversation, shown first in folders with several conversations. */
  showConvName?: string;
  /** A voice message that was not heard yet; `text` is shown in red. */
  isUnheard?: boolean;
  /** The sentence about the event in `msg` is shown instead of `text`. */
  showInviteControlMessage?: boolean;
  msg?: GroupEvent;
}

/** The fields from which the sentence about a change in a group is made. */
export interface GroupEvent
  extends Pick<
    PageMessage,
    | "messageId"
    | "conversationId"
    | "contentType"
    | "sender"
    | "senderCorpanyId"
    | "senderCorpanyName"
    | "controlContent"
    | "invitees"
    | "originUidOfSConv"
    | "modifyAdminInfo"
  > {
  inviteeCorps?: MemberCompany[] | { users: MemberCompany[] }[];
  conversationInviteType?: number;
  /** True for a copy of these fields in a row, false for a message. */
  isReConstructed?: boolean;
}

export interface CollectionRecord {
  collectionsId: string;
  collectionType: CollectionType;
  collectionFromType: number;
  collectionTime: number;
  /** Empty for a single chat. */
  conversationName: string;
  messages: PageMessage[];
}

/** One message of a favourite. Commands call the favourite's id `collectionId`. */
export interface FavoriteMessage extends PageMessage, Omit<CollectionRecord, "collectionsId" | "messages"> {
  collectionId: string;
}
