/*
 * Converts the content that a page sends into the content that is stored. `contentOf` is the
 * entrance, and `contentFrom` picks the conversion by the key that is present. Records go through
 * `recordOf`, `itemOf` and `contentInRecord` back to `contentFrom`, so they can be nested. The
 * inner functions read fields without checking them, because `contentOf` turns the resulting
 * errors into one answer.
 */
import { statSync } from "node:fs";
import { basename } from "node:path";
import type {
  OutgoingContent,
  OutgoingFile,
  OutgoingRecord,
  OutgoingRecordItem,
  OutgoingText,
} from "../../bridge/commands/message.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { FileContent, ForwardedMessage, ForwardedRecord, MessageContent, TextItem } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import { malformed } from "./checking.ts";

type IsRecalled = (id: string) => boolean;

/**
 * Converts what a page sends to the stored form. Files on this machine have no id yet. Types are checked later, so
 * malformed values are reported as such. A record gets no messages that have been recalled.
 */
export function contentOf(given: OutgoingContent, isRecalled: IsRecalled = () => false): MessageContent {
  try {
    return contentFrom("forward" in given ? { forward: withoutRecalled(given.forward, isRecalled) } : given);
  } catch (error) {
    // A missing object gives a TypeError when it is destructured, broken JSON a SyntaxError, and
    // nesting that is too deep a RangeError. Other errors, such as the Refusal of a blank message,
    // go on unchanged.
    const isOfWrongForm = [TypeError, SyntaxError, RangeError].some((type) => error instanceof type);
    throw isOfWrongForm ? malformed() : error;
  }
}

function contentFrom(given: OutgoingContent): MessageContent {
  // A sticker takes precedence over the texts beside it, so these may be empty without a refusal.
  if ("texts" in given) return given.applicationEmotion ? stickerOf(given.applicationEmotion) : textOf(given.texts);
  if ("image" in given) {
    const { path, width, height } = given.image;
    return { contentType: ContentType.IMAGE, url: "", path, name: basename(path), size: 0, width, height };
  }
  if ("file" in given) return fileOf(given.file);
  if ("video" in given) {
    // A video comes with a path, an id or both. The missing one becomes an empty string, since
    // `basename` would throw on undefined. A size given as "2048" is stored as the number 2048.
    const { size, time, width, height, previewImageUrl, path = "", videoId = "" } = given.video;
    return {
      contentType: ContentType.VIDEO,
      videoId,
      url: videoId,
      previewImgUrl: previewImageUrl,
      name: basename(path),
      path,
      videoDuration: time,
      videoWidth: width,
      videoHeight: height,
      size: Number(size),
    };
  }
  if ("link" in given) {
    const { title, description, url, imageUrl } = given.link;
    return { contentType: ContentType.LINK, title, description, url, previewImageUrl: imageUrl };
  }
  if ("notaro" in given) {
    // Here `notaro` is JSON text. If it cannot be parsed, the whole message is reported as
    // malformed.
    const { title, description, url, imageUrl, notaro } = given.notaro;
    return {
      contentType: ContentType.LINK,
      title,
      description,
      url,
      previewImageUrl: imageUrl,
      notaro: JSON.parse(notaro),
    };
  }
  if ("location" in given) {
    const { title, name, longitude, latitude, zoom } = given.location;
    return { contentType: ContentType.LOCATION, title, address: name, longitude, latitude, zoom };
  }
  if ("cabora" in given) {
    const { storeId, encryKey, name, size, fileId = "" } = given.cabora;
    return { contentType: ContentType.kContentFileQZTARNZoqDisk, cabora: { storeId, encryKey }, name, size, fileId };
  }
  if ("forward" in given) return { contentType: ContentType.FORWARD, forwardMessage: recordOf(given.forward) };
  // Reached when the content has none of the keys above.
  throw malformed();
}

function textOf(texts: OutgoingText[]): MessageContent {
  // Null, undefined and empty contents are dropped: "", "a" and null leave one item, "a". A single
  // space counts as content.
  const richMessage = texts
    .filter(({ content }) => (content ?? "") !== "")
    .map(({ type, content }): TextItem => {
      if (type === "atUser") return { atUserId: content as UserId };
      // Every type other than "atUser" and "text" is stored as an emotion.
      return type === "text" ? { text: content } : { emotion: content };
    });
  if (richMessage.length === 0) throw new Refusal(FAILED, i18n.t("不能发送空白消息"));
  return { contentType: ContentType.TEXT, richMessage };
}

function stickerOf({
  fileId,
  width,
  height,
  groupId = "",
}: {
  fileId: string;
  width: number;
  height: number;
  groupId?: string;
}): MessageContent {
  return {
    contentType: ContentType.EMOTION,
    emotionUrl: fileId,
    emotionDescription: "",
    emotionGroupId: groupId,
    width,
    height,
  };
}

function fileOf({ name, size, path = "", fileId = "", isFolder = false }: OutgoingFile): FileContent {
  // With an id, the page's word decides whether this is a folder. Without one, the disk is asked.
  // A path that does not exist gives undefined instead of an error, so it counts as a file.
  const holdsFiles = fileId ? isFolder : statSync(path, { throwIfNoEntry: false })?.isDirectory();
  return {
    contentType: holdsFiles ? ContentType.CONTENT_FLODER : ContentType.FILE,
    fileId,
    url: fileId,
    name,
    path,
    size,
    fileState: 0,
    isFileExpired: false,
    onlyOnlinePreview: false,
    canOnlinePreview: false,
  };
}

function withoutRecalled(record: OutgoingRecord, isRecalled: IsRecalled): OutgoingRecord {
  // Entries without a `serverId` cannot be looked up, so they stay.
  const forwardMessages = record.forwardMessages.filter(({ serverId }) => !serverId || !isRecalled(serverId));
  // Refuses only if the filter has emptied the record. Of three entries with two recalled, one is
  // still forwarded, and a record that was empty from the start passes.
  if (forwardMessages.length === 0 && record.forwardMessages.length > 0) {
    throw new Refusal(FAILED, i18n.t("此消息已被撤回"));
  }
  return { ...record, forwardMessages };
}

function recordOf({ title, forwardMessages }: OutgoingRecord): ForwardedRecord {
  return {
    title,
    count: forwardMessages.length,
    isShareHistory: false,
    messages: forwardMessages.map(itemOf),
  };
}

/** Converts an entry of a record. Its files were uploaded before, so the path of a picture is its address. */
function contentInRecord(item: OutgoingRecordItem): MessageContent {
  // A nested record has its entries directly, without the `forward` key that `contentFrom` looks
  // for, so it has to be handled first.
  if ("forwardMessages" in item) return { contentType: ContentType.FORWARD, forwardMessage: recordOf(item) };
  const content = contentFrom(item);
  if (!("path" in content)) return content;
  // The path is emptied, so that the stored record names no file on this machine. A picture with
  // the path "abc" gets the url "abc", while files and videos keep the url made from their id.
  return { ...content, url: "image" in item ? content.path : content.url, path: "" };
}

function itemOf(item: OutgoingRecordItem): ForwardedMessage {
  const {
    time,
    sender,
    name,
    conversationId,
    senderAvatar = "",
    corpanyid = "",
    uin = "",
    from = "",
    netStatus = 0,
  } = item;
  // In a record the content type is called `type`. The remaining fields are spread first, so that
  // those below win: a picture's entry shows the sender's name instead of the file name.
  const { contentType, ...fields } = contentInRecord(item);
  return {
    ...fields,
    type: contentType,
    time,
    sender,
    uin,
    saasUin: "",
    from: from || name,
    // Files keep their own name.
    name: "file" in item ? item.file.name : name,
    corpanyId: corpanyid,
    corpanyName: "",
    conversationId,
    avatarUrl: senderAvatar,
    showConvNickName: false,
    netStatus,
  };
}
