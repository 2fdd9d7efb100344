/*
 * Turns a forwarded record into the form in which it is sent. Each message is first put through
 * `formatMsgItem`, then its origin and its content are worked out apart and merged into one item.
 * A record inside a record goes through `buildForwardMessages` again, so nesting is followed to
 * its end. A kind that has no form in a record becomes a text with a word for it.
 */
import type {
  OutgoingContent,
  OutgoingRecord,
  OutgoingRecordItem,
  OutgoingText,
} from "../../../bridge/commands/message.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { PageForwardedMessage, PageForwardedRecord, RichTextItem } from "../../../bridge/pageMessage.ts";
import * as is from "../message/kinds.ts";
import { formatMsgItem } from "../message/records.ts";
import { t } from "../translator.ts";
import { withShareCode } from "./secrets.ts";

/** The zoom of a map for a place that comes without one. */
const NEAR = 14;

/**
 * A missing zoom, 0, 0.5 and NaN all give 14, since none of them passes the comparison; 15.7 gives
 * 15.
 */
export const zoomOf = (zoom = 0): number => (zoom >= 1 ? Math.trunc(zoom) : NEAR);

/** Puts messages into one record that can be sent. */
export function buildForwardMessages({ title, messages }: PageForwardedRecord): OutgoingRecord {
  return {
    title,
    forwardMessages: messages.map(formatMsgItem).map((message) => ({ ...originOf(message), ...contentOf(message) })),
  };
}

/** Sender, time and place. A message of a chat has these under other names than one inside a record. */
function originOf(message: PageForwardedMessage): Omit<OutgoingRecordItem, "texts"> {
  const { messageId, serverId, sender, uin, senderName, sendUser, avatarUrl, corpanyId, netStatus } = message;
  // "你" is right only for the viewer, so other readers of the record get the name of `sendUser`
  // instead.
  const shownName = (senderName !== t("你") && senderName) || sendUser?.name || "";
  // A `messageId` marks a message of a chat, whose name has to be worked out. Without one, the
  // item comes from a record and keeps its own `from` and `name`. Empty texts count as missing for
  // its `uin`, but not for the `uin` of a chat message.
  return {
    time: message.sendTime ?? message.time ?? 0,
    conversationId: message.conversationId ?? ("" as ConversationId),
    sender: sender ?? ("" as UserId),
    senderAvatar: avatarUrl,
    corpanyid: corpanyId,
    netStatus,
    serverId,
    ...(messageId
      ? { uin: sender ?? uin, from: shownName, name: shownName }
      : { uin: uin || sender || "", from: message.from, name: message.name ?? "" }),
  };
}

/**
 * The first kind that fits decides. Missing fields go out as empty texts or zeros.
 */
function contentOf(message: PageForwardedMessage): OutgoingContent | OutgoingRecord {
  const { name = "", title = "", description = "", url = "", size = 0, previewImageUrl: imageUrl = "" } = message;
  if (is.isImageMsg(message)) return { image: { width: message.width ?? 0, height: message.height ?? 0, path: url } };
  if (is.isTextMsg(message)) return { texts: (message.richMessage ?? []).map(textOf) };
  if (is.isFileMsg(message)) return { file: { name, fileId: message.fileId, size, isFolder: is.isFolderMsg(message) } };
  if (is.isLocationMsg(message)) {
    const { address = "", longitude = 0, latitude = 0, zoom } = message;
    // The address goes out as `name`, as it does for a place sent by itself.
    return { location: { title, name: address, longitude, latitude, zoom: zoomOf(zoom) } };
  }
  if (is.isLinkMsg(message)) return { link: { title, description, imageUrl, url } };
  if (is.isNotaroMsg(message)) {
    // Records kept in drafts have lost their share codes, so the code is put back into both the
    // address and `notaro` before the latter becomes text.
    const whole = withShareCode({ url, notaro: message.notaro });
    return { notaro: { title, description, imageUrl, url: whole.url, notaro: JSON.stringify(whole.notaro) } };
  }
  if (is.isVideoMsg(message)) {
    const { videoId, videoDuration: time = 0, videoWidth: width = 0, videoHeight: height = 0 } = message;
    // The size is a text here, while files have a number.
    return {
      video: { videoId, size: String(size), time, width, height, previewImageUrl: message.previewImgUrl ?? "" },
    };
  }
  // A record without its messages falls through to the word for unsupported kinds.
  if (is.isForwardMsg(message) && message.forwardMessage) return buildForwardMessages(message.forwardMessage);
  return { texts: [{ type: "text", content: wordsFor(message) }] };
}

/** The text that stands for a message that cannot be in a record. */
function wordsFor(message: PageForwardedMessage): string {
  if (is.isVoiceMsg(message)) return t("[语音]");
  return is.isStickerMsg(message) ? `[${message.emotionDescription || t("个性表情")}]` : t("[暂不支持的消息类型]");
}

function textOf(item: RichTextItem): OutgoingText {
  if ("text" in item) return { type: "text", content: item.text };
  if ("atUserId" in item) return { type: "atUser", content: item.atUserId };
  // Faces are told apart by the bracket: "[微笑]" is a "pindo_emotion", "✨" an "emoji".
  const emotionType = item.emotion.includes("[") ? "pindo_emotion" : "emoji";
  return { type: "emotion", emotionType, content: item.emotion };
}
