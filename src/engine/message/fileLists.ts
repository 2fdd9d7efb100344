import { extname } from "node:path";
import type { MessageFilesCommands } from "../../bridge/commands/messageFiles.ts";
import type { ConversationId, MessageId } from "../../bridge/ids.ts";
import type {
  FileContent,
  FileEntry,
  MessageFields,
  MessageRecord,
  PictureContent,
  VideoContent,
} from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import type { Context, Handlers } from "../context.ts";
import { roomOf } from "../conversation/rooms.ts";
import { localFile } from "./files.ts";
import { messagesById } from "./records.ts";

const KINDS = {
  file: [ContentType.FILE, ContentType.CONTENT_FLODER],
  imageAndVideo: [ContentType.IMAGE, ContentType.VIDEO],
  all: [ContentType.FILE, ContentType.CONTENT_FLODER, ContentType.IMAGE, ContentType.VIDEO],
} as const;

export const fileLists: Handlers<MessageFilesCommands> = {
  "message/getConversationFiles": (asked, context) => {
    const { conversationId, fileType = "all", direction = 1, lastFileid, pageCount } = asked;
    const ids = idsOf(context, conversationId, fileType);
    const anchor = ids.indexOf(lastFileid?.msgId ?? ("" as MessageId));
    const page = !pageCount
      ? ids
      : direction === 1
        ? ids.slice(anchor + 1, anchor + 1 + pageCount)
        : ids.slice(Math.max(anchor - pageCount, 0), Math.max(anchor, 0)).reverse();
    const messages = withFiles(messagesById(context.organisation, context.me, page));
    return {
      files: messages.map((message) => ({
        ...entryOf(context, message),
        fileId: { ownerId: message.messageId, index: 0 },
      })),
      messageMap: Object.fromEntries(messages.map((message) => [message.messageId, message])),
      reqIndex: Math.max(anchor, 0),
      totalSize: ids.length,
    };
  },

  "message/getConversationFilesByMatchConditions": (asked, context) => {
    const { conversationId, fileType, direction, pageIndex, pageCount, sortType } = asked;
    const { startTime = 0, userId, keywords = [] } = asked;
    const words = keywords.map((word) => word.trim().toLowerCase()).filter(Boolean);
    const messages = withFiles(
      messagesById(context.organisation, context.me, idsOf(context, conversationId, fileType)),
    ).filter(
      ({ sendTime, sender, name }) =>
        sendTime >= startTime &&
        (!userId || sender === userId) &&
        words.every((word) => name.toLowerCase().includes(word)),
    );
    if (sortType) {
      const key = SORT_KEYS[sortType];
      messages.sort((one, other) => -direction * compare(key(one), key(other)));
    }
    const page = messages.slice((pageIndex - 1) * pageCount, pageIndex * pageCount);
    return { files: page.map((message) => ({ ...entryOf(context, message), fileId: fileIdOf(message) })) };
  },
};

type WithFile = MessageFields & (FileContent | PictureContent | VideoContent);

type SortType = NonNullable<MessageFilesCommands["message/getConversationFilesByMatchConditions"]["args"]["sortType"]>;

const SORT_KEYS: Record<SortType, (message: WithFile) => string | number> = {
  fileExtensionTypes: ({ name }) => extname(name).toLowerCase(),
  fileName: ({ name }) => name,
  fileSize: ({ size }) => size,
  sendId: ({ sender }) => sender,
  time: ({ sendTime }) => sendTime,
};

function compare(one: string | number, other: string | number): number {
  return typeof one === "number" && typeof other === "number"
    ? one - other
    : String(one).localeCompare(String(other), "zh-CN", { numeric: true });
}

/** The newest first. */
function idsOf({ organisation, me }: Context, conversationId: ConversationId, type: keyof typeof KINDS): MessageId[] {
  const found = organisation.rows<{ id: MessageId }>`
    SELECT id FROM messages JOIN seats ON seats.person = ${me} AND seats.room = messages.room
      AND number > after AND number <= until
    WHERE messages.room = ${roomOf(conversationId, me)} AND counts
      AND kind IN (SELECT value FROM json_each(${JSON.stringify(KINDS[type])}))
      AND NOT EXISTS (SELECT 1 FROM marks WHERE message = number AND marks.person = ${me} AND is_deleted)
    ORDER BY number DESC`;
  return found.map(({ id }) => id);
}

function withFiles(messages: MessageRecord[]): WithFile[] {
  return messages.filter((message): message is WithFile => "url" in message && "path" in message);
}

function fileIdOf(message: WithFile): string {
  if ("fileId" in message) return message.fileId;
  return "videoId" in message ? message.videoId : message.url;
}

function entryOf(context: Context, message: WithFile): Omit<FileEntry<string>, "fileId"> {
  const { messageId, url, path, name, size, netStatus, sender, sendTime, receivedTime, conversationId } = message;
  const isPicture = message.contentType === ContentType.IMAGE;
  return {
    messageId,
    messageType: isPicture ? 1 : 3,
    url,
    path,
    name,
    fileLocalPath: localFile(context, fileIdOf(message)),
    size,
    width: "width" in message ? message.width : 0,
    height: "height" in message ? message.height : 0,
    netStatus,
    sender,
    sendTime,
    receivedTime,
    conversationId,
    onlyOnlinePreview: false,
    canOnlinePreview: false,
  };
}
