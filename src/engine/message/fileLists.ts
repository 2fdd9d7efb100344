import { extname } from "node:path";
import type { MessageFilesCommands } from "../../bridge/commands/messageFiles.ts";
import type { MessageId } from "../../bridge/ids.ts";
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
import { type RoomId, roomOf } from "../conversation/rooms.ts";
import { localFile } from "./files.ts";
import { messagesById } from "./records.ts";

const KINDS = {
  file: [ContentType.FILE, ContentType.CONTENT_FLODER],
  imageAndVideo: [ContentType.IMAGE, ContentType.VIDEO],
  all: [ContentType.FILE, ContentType.CONTENT_FLODER, ContentType.IMAGE, ContentType.VIDEO],
} as const;

export const fileLists: Handlers<MessageFilesCommands> = {
  "message/getConversationFiles": (asked, context) => {
    const { organisation, me } = context;
    const { conversationId, fileType = "all", direction = 1, lastFileid, pageCount } = asked;
    const room = roomOf(conversationId, me);
    const kinds = JSON.stringify(KINDS[fileType]);
    const known = organisation.row<{ number: number }>`
      SELECT number FROM messages WHERE id = ${lastFileid?.msgId ?? ""} AND room = ${room}`?.number;
    const anchor = known ?? Number.MAX_SAFE_INTEGER; // nothing is newer than the newest
    const { totalSize, reqIndex } = organisation.row<{ totalSize: number; reqIndex: number }>`
      SELECT count(*) AS totalSize, count(*) FILTER (WHERE number > ${anchor}) AS reqIndex FROM findable_messages
      WHERE viewer = ${me} AND room = ${room} AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))`!;
    const page =
      direction === 1 || !pageCount
        ? newest(context, { room, kinds, before: pageCount && anchor, most: pageCount || ALL })
        : organisation.rows<{ id: MessageId }>`
            SELECT id FROM findable_messages WHERE viewer = ${me} AND room = ${room} AND number > ${anchor}
              AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
            ORDER BY number LIMIT ${pageCount}`;
    const messages = recordsOf(context, page);
    return {
      files: messages.map((message) => ({
        ...entryOf(context, message),
        fileId: { ownerId: message.messageId, index: 0 },
      })),
      messageMap: Object.fromEntries(messages.map((message) => [message.messageId, message])),
      reqIndex,
      totalSize,
    };
  },

  "message/getConversationFilesByMatchConditions": (asked, context) => {
    const { conversationId, fileType, direction, pageIndex, pageCount, sortType } = asked;
    const { startTime = 0, userId, keywords = [] } = asked;
    const words = keywords.map((word) => word.trim().toLowerCase()).filter(Boolean);
    const wanted = {
      ...{ room: roomOf(conversationId, context.me), kinds: JSON.stringify(KINDS[fileType]) },
      ...{ startTime, sender: userId ?? "", words: JSON.stringify(words) },
      ...{ most: pageCount, skipped: (pageIndex - 1) * pageCount },
    };
    const page = sortType ? sorted(context, wanted, sortType, direction) : newest(context, wanted);
    const messages = recordsOf(context, page);
    return { files: messages.map((message) => ({ ...entryOf(context, message), fileId: fileIdOf(message) })) };
  },
};

const ALL = -1;

type WithFile = MessageFields & (FileContent | PictureContent | VideoContent);

interface Wanted {
  room: RoomId;
  kinds: string;
  before?: number;
  startTime?: number;
  sender?: string;
  words?: string;
  most: number;
  skipped?: number;
}

interface Found {
  id: MessageId;
}

function newest({ organisation, me }: Context, wanted: Wanted): Found[] {
  const { room, kinds, before = Number.MAX_SAFE_INTEGER, most, skipped = 0 } = wanted;
  const { startTime = 0, sender = "", words = "[]" } = wanted;
  return organisation.rows<Found>`
    SELECT id FROM findable_messages WHERE viewer = ${me} AND room = ${room} AND number < ${before}
      AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
      AND time >= ${startTime} AND ${sender} IN ('', sender)
      AND NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE NOT instr(lower(words), word.value))
    ORDER BY number DESC LIMIT ${most} OFFSET ${skipped}`;
}

type SortType = NonNullable<MessageFilesCommands["message/getConversationFilesByMatchConditions"]["args"]["sortType"]>;

/** SQLite sorts neither Chinese by its sound nor "2" before "10". */
const NAME_KEYS: Partial<Record<SortType, (name: string) => string>> = {
  fileExtensionTypes: (name) => extname(name).toLowerCase(),
  fileName: (name) => name,
};

const { compare } = new Intl.Collator("zh-CN", { numeric: true });

function sorted(
  { organisation, me }: Context,
  { room, kinds, startTime = 0, sender = "", words = "[]", most, skipped = 0 }: Wanted,
  sortType: SortType,
  direction: 1 | -1,
): Found[] {
  const keyOf = NAME_KEYS[sortType];
  const files = organisation.rows<Found & { name: string }>`
    SELECT id, words AS name, CASE ${sortType} WHEN 'sendId' THEN sender WHEN 'time' THEN time
      WHEN 'fileSize' THEN CASE WHEN json_valid(content) THEN content ->> 'size' END END AS key
    FROM findable_messages WHERE viewer = ${me} AND room = ${room}
      AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
      AND time >= ${startTime} AND ${sender} IN ('', sender)
      AND NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE NOT instr(lower(words), word.value))
    ORDER BY CASE WHEN ${direction} = 1 THEN key END DESC, CASE WHEN ${direction} = -1 THEN key END, number DESC
    LIMIT ${keyOf ? ALL : most} OFFSET ${keyOf ? 0 : skipped}`;
  if (!keyOf) return files;
  return files
    .map(({ id, name }) => ({ id, key: keyOf(name) }))
    .sort((one, other) => -direction * compare(one.key, other.key))
    .slice(skipped, skipped + most);
}

function recordsOf({ organisation, me }: Context, files: readonly Found[]): WithFile[] {
  const ids = files.map(({ id }) => id);
  return withFiles(messagesById(organisation, me, ids));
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
