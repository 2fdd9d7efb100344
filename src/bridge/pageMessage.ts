import type { CollectionType, ContentType, FileStatus, MessageSource } from "../common/codes/message.ts";
import type { LeftOut } from "../common/largeRecords.ts";
import type { ConversationId, MessageId, UserId } from "./ids.ts";
import type { ArticlesContent, MemberCompany, MessageContent, MessageFields } from "./message.ts";
import type { CorpRecord, ExternalFieldSetting, UserRecord } from "./people.ts";

/** Every field that any member of the union has. */
type Flat<Union> = {
  [Key in Union extends unknown ? keyof Union : never]?: Union extends { [K in Key]?: infer Value } ? Value : never;
};

type AnyContent = Omit<
  Flat<MessageContent>,
  keyof MessageFields | "contentType" | "richMessage" | "forwardMessage" | "cabora" | "articles"
>;

/** A message as pages work with it: of any kind, also of those to come, and with what they have learnt about it. */
export interface PageMessage extends MessageFields, AnyContent {
  contentType: ContentType;
  richMessage?: RichTextItem[];
  forwardMessage?: PageForwardedRecord;
  /** Which of the articles is meant, where each stands in a row of its own. */
  articleIndex?: number;
  articles?: (ArticlesContent["articles"][number] & { previewImagePath?: string })[];
  cabora?: Partial<Record<"storeId" | "encryKey" | "row1" | "row2" | "row3" | "fileId" | "spaceId" | "destId", string>>;
  /** First lines of notices that the drive and the document service send. */
  row1?: string;
  userName?: string;
  /** Of system messages. */
  content?: string;
  tipsTitle?: string;
  msg?: string;
  confirmTips?: string;
  /** The safety check has ended without a result. */
  checkFileFailed?: boolean;
  /** Inside a forwarded record: under which id the file is checked. */
  fileCheckMesasgeId?: MessageId;
  // Of a direct transfer, which leaves the file on two devices.
  sendDeviceId?: string;
  recieveDeviceId?: string;
  selfDeviceId?: string;
  /** Of entries in a list of files: 0 a file, 1 a picture, 3 a video. */
  messageType?: number;
  /** No rule between networks applies to it. */
  isNativeSendMessage?: boolean;

  uniqid?: string;
  /** The place inside a forwarded record. */
  fileIndex?: number;
  isSelf?: boolean;
  sendUser?: Partial<UserRecord>;
  msgStr?: string;
  /** Where in `msgStr` the names of mentioned people stand. */
  mentions?: { userId: UserId | "0"; from: number; to: number }[];
  originalStr?: string;
  sendTimeStr?: string;
  /** Somebody was silent before it. */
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
  // Pictures of cards, on this machine.
  msgPreviewImg?: string;
  previewImagePath?: string;
  cardImagePath?: string;
  imageTextAreaPath?: string;
  avatarLocalPath?: string;
  /** Whom a personal card shows, and what they let other companies see. */
  userInfo?: UserRecord;
  externalFieldSetting?: ExternalFieldSetting;
  msgItemWidth?: number;
  msgItemHeight?: number;
  msgErrorStr?: string;
  /** 1001: several messages that were dragged or copied together. */
  innerCustomCopy?: number;
  /** 1: made by the page itself, gone as soon as it is deleted. */
  needDelete?: number;
  corpany?: CorpRecord;
  corpanyName?: string;
}

/** The words that were searched for: everywhere, in texts, in the names of files. */
export type SearchTags = Partial<Record<"all" | "chat" | "file", string[]>>;

/** An entry in a list of files: a message, or as much of it as the engine's lists tell. */
export interface PageFile extends Omit<Partial<PageMessage>, "fileId"> {
  messageId: MessageId;
  fileId?: string | { ownerId: MessageId; index: number };
}

/** What has changed about one message, which is named by `uniqid`, or else by its ids. */
export interface MsgKvsUpdate {
  uniqid?: string;
  messageId?: MessageId;
  conversationId?: ConversationId;
  /** Between windows: every message that holds this file is meant too. */
  fileId?: string;
  /** The list that shows it. Without one, the open conversation. */
  source?: MessageSource;
  kvs: Partial<PageMessage>;
  /** It comes from another window, and is not passed on. */
  isWatcher?: boolean;
}

export type RichTextItem =
  | { text: string }
  /** The name of a face in square brackets, or an emoji. */
  | { emotion: string }
  /** "0" is everybody. */
  | { atUserId: UserId | "0"; atUserName?: string };

export interface PageForwardedRecord {
  title: string;
  count: number;
  /** Old messages are shown to new members, not passed on to others. */
  isShareHistory: boolean;
  messages: PageForwardedMessage[];
  /** Of a large record lists have only the first messages: `withWholeRecords` gets the others. */
  leftOut?: LeftOut;
}

/** Its sender has an id in the own network or in the cloud service, and maybe only a name. */
export interface PageForwardedMessage extends Partial<PageMessage> {
  type?: number;
  time?: number;
  uin?: string;
  saasUin?: string;
  from?: string;
  avatarUrl?: string;
  showConvNickName?: boolean;
}

/** What the list of the open chat holds. `chanaged` is new whenever anything about the message is. */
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

/** A message in one line, for a conversation's row, a notice or a search hit. */
export interface MessageAbstract {
  /** Plain text. It begins with a colon when a name stands before it. */
  text?: string;
  /** Whose name stands before the text. */
  userid?: UserId;
  /** Stands before everything else: folders show messages of many conversations. */
  showConvName?: string;
  /** A voice message that waits to be heard: `text` is drawn in red. */
  isUnheard?: boolean;
  /** The sentence of the event in `msg` takes the place of `text`. */
  showInviteControlMessage?: boolean;
  msg?: GroupEvent;
}

/** What the sentence about a change in a group is made of. */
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
  /** A copy that a row keeps: the message itself is not here. */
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
