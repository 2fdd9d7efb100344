import { extname } from "node:path";
import type { MessageFilesCommands } from "../../bridge/commands/messageFiles.ts";
import type { MessageId } from "../../bridge/ids.ts";
import type {
  DriveFileContent,
  FileContent,
  FileEntry,
  LinkContent,
  MessageFields,
  MessageRecord,
  PictureContent,
  VideoContent,
} from "../../bridge/message.ts";
import { ContentType, FileKinds } from "../../common/codes/message.ts";
import { compareNames } from "../../common/nameOrder.ts";
import type { Context, Handlers } from "../context.ts";
import { type RoomId, roomOf } from "../conversation/rooms.ts";
import { localFile } from "./files.ts";
import { messagesById } from "./records.ts";

const { uploaded, fromDrive, pictures, videos } = FileKinds;
const FILES = [...uploaded, ...fromDrive, ContentType.LINK] as const;
const PICTURES = [...pictures, ...videos] as const;
const KINDS = { file: FILES, imageAndVideo: PICTURES, all: [...FILES, ...PICTURES] } as const;

export const fileLists: Handlers<MessageFilesCommands> = {
  "message/getConversationFiles": (asked, context) => {
    const { organisation, me } = context;
    const { conversationId, fileType = "all", direction = 1, lastFileid, pageCount } = asked;
    const room = roomOf(conversationId, me);
    const kinds = JSON.stringify(KINDS[fileType]);
    const known = organisation.row<{ number: number }>`
      SELECT number FROM messages WHERE id = ${lastFileid?.msgId ?? ""} AND room = ${room}`?.number;
    const anchor = known ?? Number.MAX_SAFE_INTEGER; // without a known message: from the newest on
    const messages = readableOnes(context, (unreadable) =>
      direction === 1 || !pageCount
        ? newest(context, { room, kinds, unreadable, before: pageCount && anchor, most: pageCount || ALL })
        : organisation.rows<Found>`
            SELECT id FROM findable_messages WHERE viewer = ${me} AND room = ${room} AND number > ${anchor}
              AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
              AND id NOT IN (SELECT value FROM json_each(${unreadable}))
            ORDER BY number LIMIT ${pageCount}`,
    );
    const { totalSize, reqIndex } = organisation.row<{ totalSize: number; reqIndex: number }>`
      SELECT count(*) AS totalSize, count(*) FILTER (WHERE number > ${anchor}) AS reqIndex FROM findable_messages
      WHERE viewer = ${me} AND room = ${room} AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
        AND id NOT IN (SELECT value FROM json_each(${JSON.stringify([...knownUnreadable])}))`!;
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
    const words = keywords.map((word) => word.trim()).filter(Boolean);
    const wanted = {
      room: roomOf(conversationId, context.me),
      kinds: JSON.stringify(KINDS[fileType]),
      startTime,
      sender: userId ?? "",
      words: JSON.stringify(words),
      most: pageCount,
      skipped: (pageIndex - 1) * pageCount,
    };
    const messages = readableOnes(context, (unreadable) =>
      sortType
        ? sorted(context, { ...wanted, unreadable }, sortType, direction)
        : newest(context, { ...wanted, unreadable }),
    );
    return { files: messages.map((message) => ({ ...entryOf(context, message), fileId: fileIdOf(message) })) };
  },
};

const ALL = -1;

type WithFile = MessageFields & (FileContent | PictureContent | VideoContent | DriveFileContent | LinkContent);

interface Wanted {
  room: RoomId;
  kinds: string;
  unreadable: string;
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
  const { room, kinds, unreadable, before = Number.MAX_SAFE_INTEGER, most, skipped = 0 } = wanted;
  const { startTime = 0, sender = "", words = "[]" } = wanted;
  return organisation.rows<Found>`
    SELECT id FROM findable_messages WHERE viewer = ${me} AND room = ${room} AND number < ${before}
      AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
      AND time >= ${startTime} AND ${sender} IN ('', sender)
      AND NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE NOT instr(caseless(name), caseless(word.value)))
      AND id NOT IN (SELECT value FROM json_each(${unreadable}))
    ORDER BY number DESC LIMIT ${most} OFFSET ${skipped}`;
}

type SortType = NonNullable<MessageFilesCommands["message/getConversationFilesByMatchConditions"]["args"]["sortType"]>;

/** Keys for sorting by name. */
const NAME_KEYS: Partial<Record<SortType, (name: string) => string>> = {
  fileExtensionTypes: (name) => extname(name).toLowerCase(),
  fileName: (name) => name,
};

function sorted(
  { organisation, me }: Context,
  { room, kinds, unreadable, startTime = 0, sender = "", words = "[]", most, skipped = 0 }: Wanted,
  sortType: SortType,
  direction: 1 | -1,
): Found[] {
  const keyOf = NAME_KEYS[sortType];
  const files = organisation.rows<Found & { name: string }>`
    SELECT id, name, CASE ${sortType} WHEN 'sendId' THEN sender WHEN 'time' THEN time
      WHEN 'fileSize' THEN CASE WHEN json_valid(content) THEN content ->> 'size' END END AS key
    FROM findable_messages WHERE viewer = ${me} AND room = ${room}
      AND is_file AND kind IN (SELECT value FROM json_each(${kinds}))
      AND time >= ${startTime} AND ${sender} IN ('', sender)
      AND NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE NOT instr(caseless(name), caseless(word.value)))
      AND id NOT IN (SELECT value FROM json_each(${unreadable}))
    ORDER BY CASE WHEN ${direction} = 1 THEN key END DESC, CASE WHEN ${direction} = -1 THEN key END, number DESC
    LIMIT ${keyOf ? ALL : most} OFFSET ${keyOf ? 0 : skipped}`;
  if (!keyOf) return files;
  return files
    .map(({ id, name }) => ({ id, key: keyOf(name) }))
    .sort((one, other) => -direction * compareNames(one.key, other.key))
    .slice(skipped, skipped + most);
}

/**
 * Invalid messages that were found. They are left out before a page is counted: a page with too few entries would be
 * taken for the last one.
 */
const knownUnreadable = new Set<MessageId>();

function readableOnes(context: Context, page: (unreadable: string) => Found[]): WithFile[] {
  for (;;) {
    const ids = page(JSON.stringify([...knownUnreadable])).map(({ id }) => id);
    const messages = messagesById(context, context.me, ids);
    const files = messages.filter(hasFile);
    if (files.length === messages.length) return files;
    for (const message of messages) if (!hasFile(message)) knownUnreadable.add(message.messageId);
  }
}

function hasFile(message: MessageRecord): message is WithFile {
  return ("name" in message && "size" in message) || ("notaro" in message && message.notaro !== undefined);
}

function fileIdOf(message: WithFile): string {
  if ("fileId" in message) return message.fileId;
  if ("videoId" in message) return message.videoId;
  return message.url;
}

function entryOf(context: Context, message: WithFile): Omit<FileEntry<string>, "fileId"> {
  const { messageId, netStatus, sender, sendTime, receivedTime, conversationId } = message;
  const isPicture = message.contentType === ContentType.IMAGE;
  return {
    messageId,
    messageType: isPicture ? 1 : 3,
    url: "url" in message ? message.url : "",
    path: "path" in message ? message.path : "",
    name: "name" in message ? message.name : message.title,
    fileLocalPath: localFile(context, fileIdOf(message)),
    size: "size" in message ? message.size : 0,
    width: "width" in message ? message.width : 0,
    height: "height" in message ? message.height : 0,
    netStatus,
    sender,
    sendTime,
    receivedTime,
    conversationId,
    onlyOnlinePreview: false,
    canOnlinePreview: false,
    ...("notaro" in message && { notaro: message.notaro }),
  };
}
