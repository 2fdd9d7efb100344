import type { ConversationId, MessageId, UserId } from "../ids.ts";
import type { FileEntry, MessageRecord } from "../message.ts";

/** Lists the files of a conversation. */
export interface MessageFilesCommands {
  /** A page begins behind its anchor, in the given direction. Without paging all files come, the newest first. */
  "message/getConversationFiles": {
    args: {
      conversationId: ConversationId;
      fileType?: "imageAndVideo";
      isIncludeDetail?: "true";
      isIncludeName?: "true";
      requestKey?: string;
      /** 1: older files, -1: newer ones. */
      direction?: 1 | -1;
      lastFileid?: { originType: 0; msgId: MessageId };
      pageCount?: number;
    };
    data: {
      files: FileEntry<{ ownerId: MessageId; index: number }>[];
      messageMap: Record<MessageId, MessageRecord>;
      /** The number of the anchor among all files; the newest is 0. */
      reqIndex: number;
      totalSize: number;
    };
  };
  "message/getConversationFilesByMatchConditions": {
    args: {
      conversationId: ConversationId;
      fileType: "file" | "imageAndVideo";
      requestKey?: string;
      /** Only with a `sortType`. 1: descending, -1: ascending. */
      direction: 1 | -1;
      /** From 1. */
      pageIndex: number;
      pageCount: number;
      startTime?: number;
      userId?: UserId | null;
      keywords?: string[];
      sortType?: "fileExtensionTypes" | "fileName" | "fileSize" | "sendId" | "time";
    };
    data: { files: FileEntry<string>[] };
  };
}
