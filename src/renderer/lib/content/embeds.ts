/*
 * Maps messages, files and records to pieces that hold one embed each. The functions rename the
 * fields they are given and pass them to `embed`, which drops undefined values and turns the rest
 * into texts. Share codes are taken out of documents and records first, and a drive file is made
 * without its key, because these pieces may be stored in drafts. `outgoing.ts` reads the same
 * fields when the content is sent, so a field renamed here must be renamed there.
 */
import type { KeptPicture } from "../../../bridge/hostRequests.ts";
import type { MessageId, UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { parse } from "../markup.ts";
import { t } from "../translator.ts";
import { embed, type Piece } from "./content.ts";
import { textWithoutSecrets, withoutShareCode } from "./secrets.ts";

/** Makes the embeds of a text. */

/** The user id "0" stands for everybody. */
export function mentionPiece(userId: UserId | "0", name: string): Piece {
  return embed("atBlot", { name, userId, type: "mention" });
}

/**
 * `src` is the picture on display, while `url` is the path that is measured and sent.
 */
export function picturePiece({ path, shown }: KeptPicture): Piece {
  return embed("image", { contentType: ContentType.CONTENT_IMAGEE, alt: "alt", src: shown, url: path });
}

interface File {
  name: string;
  size?: number;
  /** The path on this machine, */
  path?: string;
  /** or the id on the server. */
  fileId?: string;
  /**
   * Goes out beside `fileId` to name the message that the file comes from.
   */
  messageId?: MessageId;
  /** The server has it packed. On this machine it may be too large to know its size. */
  isFolder?: boolean;
}

/**
 * The default of `size` reads `isFolder`, which must therefore stand before it in the pattern. A
 * file of unknown size gets "0", a folder gets no size field.
 */
export function filePiece({ name, path, fileId, messageId, isFolder, size = isFolder ? undefined : 0 }: File): Piece {
  // Read again when a file of the server is sent, to tell a folder from a file.
  const contentType = isFolder ? ContentType.CONTENT_FLODER : ContentType.CONTENT_FILE;
  // "./" fills the path of a file that only the server has. Sending looks at `fileId` first and
  // then ignores it.
  return embed("file", { contentType, title: name, size, url: path || "./", fileId, messageId });
}

/** Without its key, which the drive is asked for when the file is sent. */
export function driveFilePiece({ name, size = 0, fileId, storeId }: File & { storeId?: string }): Piece {
  const contentType = ContentType.LINK;
  // `fileId` is what the drive is asked for at sending, so the store's id takes its place when it
  // is missing.
  return embed("Cabora", { contentType, title: name, size, url: "./", fileId: fileId || storeId, storeId });
}

interface Link {
  url?: string;
  title?: string;
  description?: string;
  previewImageUrl?: string;
}

/**
 * Parses only what has a tag in it: "<b>x</b>" becomes "x", while "a < b" is returned as it is.
 */
const wordsIn = (markup = "") => (/<[a-z/][^<>]*>/i.test(markup) ? parse(markup).content.textContent : markup);

export function linkPiece({ url, title, description, previewImageUrl: icon }: Link): Piece {
  return embed("Link", { contentType: ContentType.LINK, title, desc: wordsIn(description), icon, url });
}

export function documentPiece(document: Link & { notaro?: object; isSaasMessage?: boolean }): Piece {
  const { title, description, previewImageUrl: icon, isSaasMessage } = document;
  // The code can be in the address and in `notaro`, so both are taken from the result and not from
  // `document`.
  const { url, notaro } = withoutShareCode({ ...document, url: document.url ?? "" });
  // Without a `notaro`, `JSON.stringify` gives undefined and the field is left out; sending then
  // reads "{}".
  return embed("Notaro", {
    contentType: ContentType.LINK,
    title,
    desc: wordsIn(description),
    icon,
    url,
    notaro: JSON.stringify(notaro),
    isSass: isSaasMessage || "",
  });
}

export function locationPiece({ title, name, address, latitude, longitude, zoom }: Partial<PageMessage>): Piece {
  const contentType = ContentType.LOCATION;
  return embed("location", { contentType, title: title || name, desc: address, address, latitude, longitude, zoom });
}

export function videoPiece(video: Partial<PageMessage>): Piece {
  // Two previews are kept, because sending takes `icon` for a film of the cloud service and `url`
  // for others.
  const { size, msgPreviewImg: icon, previewImgUrl, fileLocalPath, videoId, isSaasMessage: isSass } = video;
  const { videoWidth: width, videoHeight: height, videoDuration: time, contentType = ContentType.VIDEO } = video;
  return embed("video", {
    contentType,
    title: t("视频"),
    size,
    icon,
    url: previewImgUrl,
    path: fileLocalPath || video.path,
    mask: true,
    width,
    height,
    time,
    isSass,
    videoId,
  });
}

interface Sticker {
  /** The path of its picture on this machine. */
  src?: string;
  name?: string;
  fileId?: string;
  type?: string;
  groupId: string;
  emotionId?: string;
  width?: number;
  height?: number;
}

/**
 * All fields but the name keep their names, so a field added to `Sticker` has to be one of the
 * embed's fields too.
 */
export function stickerPiece({ name, ...sticker }: Sticker): Piece {
  const value = name || "customEmotion";
  return embed("emotionCustom", { contentType: ContentType.EMOTION, alt: value, value, ...sticker });
}

/** A message that holds others, or several selected messages. */
export type ForwardRecord = Partial<Pick<PageMessage, "sender" | "messageId" | "conversationId" | "innerCustomCopy">> &
  Required<Pick<PageMessage, "forwardMessage">>;

/** `brief`: its first message in one line. */
export function forwardPiece(record: ForwardRecord, brief: string): Piece {
  const { sender, messageId, conversationId, innerCustomCopy, forwardMessage } = record;
  // Splits a known ending from the title: "群聊的聊天记录" gives the title "群聊" and the ending "的聊天记录".
  const ext = ["的聊天记录", "的历史消息"].find((ending) => forwardMessage.title.endsWith(ending)) ?? "";
  // Counts from the start, because `slice(0, -0)` would empty a title that has no such ending.
  const title = forwardMessage.title.slice(0, forwardMessage.title.length - ext.length);
  // The record itself keeps the full title, which is the one that is sent.
  const message = textWithoutSecrets({ sender, messageId, conversationId, innerCustomCopy, forwardMessage });
  return embed("forward", { contentType: ContentType.FORWARD, title, ext, desc: brief, message });
}
