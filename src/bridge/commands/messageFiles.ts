import type { ConversationId, MessageId, UserId } from "../ids.ts";
import type { FileEntry, MessageRecord } from "../message.ts";

/** The files of a conversation, apart from what was said around them. */
export interface MessageFilesCommands {
  /** A page leads away from its anchor, which is not in it; without paging all come, the newest first. */
  "message/getConversationFiles": {
    args: {
      conversationId: ConversationId;
      fileType?: "imageAndVideo";
      isIncludeDetail?: "true";
      isIncludeName?: "true";
      requestKey?: string;
      /** 1 older, -1 newer */
      direction?: 1 | -1;
      lastFileid?: { originType: 0; msgId: MessageId };
      pageCount?: number;
    };
    data: {
      files: FileEntry<{ ownerId: MessageId; index: number }>[];
      messageMap: Record<MessageId, MessageRecord>;
      /** Where the anchor stands among all files; the newest is 0. */
      reqIndex: number;
      totalSize: number;
    };
  };
  "message/getConversationFilesByMatchConditions": {
    args: {
      conversationId: ConversationId;
      fileType: "file" | "imageAndVideo";
      requestKey?: string;
      /** With a `sortType`: 1 descending, -1 ascending. */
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
