import type { ContentType } from "../../common/codes/message.ts";
import type { ConversationId, MessageId, UserId } from "../ids.ts";
import type { MessageRecord } from "../message.ts";

interface Brevity {
  /** Large forwarded records have only their first messages, which is enough for a row. */
  isBrief?: boolean;
}

export interface MessageCommands {
  /**
   * Answers the newest message first, in both directions. A page begins beside its anchor; with anchor 0 it is the
   * newest page.
   */
  "message/getConversationMessages": {
    args: Brevity & {
      conversationId: ConversationId;
      count?: number;
      firstMessageId: MessageId | number | "0";
      isNew: boolean;
    };
    data: { messages: MessageRecord[] };
  };
  /** In the order of the given ids, without unknown and deleted messages. */
  "message/getMessages": {
    args: Brevity & {
      messageIds: (MessageId | number)[];
      /** The favourite that holds these messages. */
      collectionId?: string;
    };
    data: { messages: MessageRecord[] };
  };

  "message/sendMessage": {
    args: OutgoingContent & {
      conversationId: ConversationId;
      messageId?: MessageId;
      sourceConversationId?: ConversationId;
      isNeedConfirm?: boolean;
      /**
       * The sender's own id for the message. The engine accepts each one once, and answers a second try with the
       * message that is there.
       */
      clientId?: string;
    };
    data: { messageId: MessageId };
    /** The message was refused, and a line in the chat already says why. */
    beside: { isTold?: boolean };
  };
  /** Answers which of these ids belong to messages that the engine has accepted, even if they have failed since. */
  "message/findSent": { args: { clientIds: string[] }; data: { clientIds: string[] } };
  "message/resendMessage": { args: { messageId: MessageId }; data: { messageId: MessageId } };
  /** Whether files or messages behind them are still on their way. */
  "message/isDelivering": { args: void; data: { isDelivering: boolean } };
  "message/cancelUpload": { args: { messageId: MessageId }; data: void };
  "message/cancelCompress": { args: { messageId: MessageId }; data: void };
  "message/forwardMessage": { args: Forwarding; data: { messages: MessageRecord[] } };
  /** A refusal has a text that pages can show. */
  "message/canSendSessionMessage": {
    args: { conversationId: ConversationId };
    data: void;
    beside: { controlContent?: string; contentType?: ContentType };
  };
  "message/checkCanSendMessage": { args: { conversationId: ConversationId }; data: void };

  "message/isMessageCanRevoke": { args: { messageId: MessageId }; data: { isMessageCanRevoke: boolean } };
  "message/revokeMessage": { args: { messageId: MessageId }; data: void };
  "message/deleteMessages": { args: { messageIds: MessageId[] }; data: void };
  "message/deleteConversationMessages": { args: { conversationId: ConversationId }; data: void };

  "message/isReadReceiptMode": { args: void | object; data: { isReadReceiptMode: boolean } };
  "message/confirmMessage": { args: { messageIds: MessageId[] }; data: void };
  "message/getConfirmMessageReaders": { args: { messageId: MessageId }; data: { users: { userId: UserId }[] } };
  "message/getConfirmMessageUnreadUsers": { args: { messageId: MessageId }; data: { userIdList: UserId[] } };
  "message/getMessageSensitiveWords": { args: void | object; data: void };

  /** An application to write to somebody who wants to be asked first. */
  "message/sendChatPermissionsApply": { args: { userId: UserId; description: string }; data: void };
  "message/confirmChatPermissions": { args: { messageId: MessageId }; data: void };

  /** Looks only on this machine. */
  "message/getCachedFile": {
    args: PictureRequest | FilePlaceRequest | { files: (PictureRequest | FilePlaceRequest)[] };
    data: { fileLocalPath: string; files?: { fileId: string; path: string }[] };
  };
  "message/downloadFile": { args: PictureRequest | FileRequest; data: { fileLocalPath: string } };
  /** Continues a download that the safety check has stopped with a warning, because the person accepts it. */
  "message/downloadDependFile": { args: { messageId: MessageId }; data: { fileLocalPath: string } };
  /** Converts a downloaded voice message into a format that pages can play, and answers its path. */
  "message/decodeVoice": { args: { saveFilePath: string }; data: { fileLocalPath: string } };
  "message/cancelDownload": { args: { messageId: MessageId; fileId: string }; data: void };
  /**
   * Deletes files and pictures that this account has received on this machine. `heldPictures` names those in the folder
   * of pasted pictures that drafts still show. `left` has the files that were changed since.
   */
  "message/removeReceivedFiles": { args: { heldPictures: string[] }; data: { left: string[] } };
}

export interface PictureRequest {
  fileCacheType: "image";
  imageUrl: string;
  needThumbnail?: boolean;
  isEmotion?: boolean;
  isVideoPreview?: boolean;
}

export interface FilePlaceRequest {
  fileCacheType: "file" | "video";
  fileId: string;
  /** Without the changes that the person has made to it since. */
  asSent?: boolean;
}

export interface FileRequest {
  fileCacheType?: undefined;
  fileId: string;
  messageId?: MessageId;
  index?: number;
  /** Seconds. */
  fileTime?: number;
  fileName: string;
  fileSize: number;
  isNeedDownloadProgress?: boolean;
  /** Without a path the engine chooses one. */
  saveFilePath?: string;
  /** A file of this machine that the person has changed does not do. */
  asSent?: boolean;
  fileCheckMesasgeId?: MessageId;
}

export type OutgoingContent =
  | { texts: OutgoingText[]; applicationEmotion?: OutgoingSticker }
  | { image: { path: string; width: number; height: number } }
  | { file: OutgoingFile }
  | { video: OutgoingVideo }
  | { link: OutgoingLink }
  /** `notaro` is JSON text. */
  | { notaro: OutgoingLink & { notaro: string } }
  | { location: { title: string; name: string; longitude: number; latitude: number; icon?: string; zoom: number } }
  | { cabora: OutgoingFile & { storeId: string; encryKey: string } }
  | { forward: OutgoingRecord };

export interface OutgoingText {
  type: "text" | "emotion" | "atUser" | "applicationEmotion";
  content: string;
  emotionType?: "pindo_emotion" | "emoji";
}

export interface OutgoingSticker {
  fileId: string;
  isCustomer: boolean;
  width: number;
  height: number;
  groupId?: string;
  emotionId?: number;
}

export interface OutgoingFile {
  name: string;
  size: number;
  isNeedUploadProgress?: boolean;
  isNeedCompressProgress?: boolean;
  path?: string;
  /** Given when the server has the file already. */
  fileId?: string;
  /** The file on the server is a packed folder. */
  isFolder?: boolean;
}

export interface OutgoingVideo {
  size: string;
  time: number;
  width: number;
  height: number;
  previewImageUrl: string;
  path?: string;
  videoId?: string;
}

export interface OutgoingLink {
  title: string;
  description: string;
  imageUrl: string;
  url: string;
}

export interface OutgoingRecord {
  title: string;
  sender?: UserId;
  forwardMessages: OutgoingRecordItem[];
}

export type OutgoingRecordItem = {
  time: number;
  senderAvatar?: string;
  conversationId: ConversationId;
  conversationType?: string;
  corpanyid?: string;
  sender: UserId;
  uin?: string;
  from?: string;
  name: string;
  netStatus?: number;
  /** The message that it was copied from, if that is one of a conversation. */
  serverId?: string;
} & (OutgoingContent | { title: string; forwardMessages: OutgoingRecordItem[] });

export interface ForwardedFile {
  messageType: 0 | 1 | 3;
  fileId: string;
  name: string;
  path: string;
  url: string;
  netStatus: number;
  /** Only for a video. */
  serverId?: string;
  previewImgUrl?: string;
  videoDuration?: number;
  videoSize?: number;
}

export type Forwarding = {
  targetConversationId: ConversationId;
  /** The message is somebody's application for permission to chat. */
  isForwardChatPermission?: boolean;
  isCombinedAsSingleMessage?: boolean;
  isShareHistory?: boolean;
  sourceConversationName?: string;
  sourceConversationId?: ConversationId;
  /** One file out of a record of forwarded messages. */
  singleMediaForwardMessage?: ForwardedFile;
  /** The favourite from which the messages come, or empty. */
  collectionId?: string;
  /** Asked again with the same id, the engine sends nothing twice. */
  clientId?: string;
} & (
  | { messageSenderNameDictionary: { messageId: MessageId; senderName: string }[] }
  | { messageId: MessageId; senderName?: string }
);
