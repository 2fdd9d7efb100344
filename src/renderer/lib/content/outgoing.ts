/*
 * Turns a content into the messages that are sent. `partsOf` divides it, and `messageOf` then
 * makes one message of each part: inline pieces become a list of texts, any other embed a message
 * of its own. Embeds hold only texts, so numbers and flags are converted here, and files, keys and
 * share codes are looked up anew. A part that cannot be sent gives a word with the reason and does
 * not throw for a missing file.
 */
import type { OutgoingContent, OutgoingText } from "../../../bridge/commands/message.ts";
import type { Size } from "../../../bridge/geometry.ts";
import type { FoundFile } from "../../../bridge/hostRequests.ts";
import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import type { DataOf } from "../../../bridge/native.ts";
import { CHECKED_FILE, ContentType } from "../../../common/codes/message.ts";
import { relativeToAbsolute } from "../filePathUtil.ts";
import { t } from "../translator.ts";
import { type Content, type Embed, isBlank, openEmbed, type Piece } from "./content.ts";
import type { ForwardRecord } from "./embeds.ts";
import { buildForwardMessages, zoomOf } from "./forward.ts";
import { withShareCode } from "./secrets.ts";

export type Outgoing = OutgoingContent & {
  /** The message from which a file or a record comes. */
  messageId?: MessageId;
  sourceConversationId?: ConversationId;
};

/** "gone": there is no file. "unreadable": it is no picture, or a damaged one. */
export type Unsendable = "gone" | "unreadable";

/** Checks files when a draft is sent, because it may be days old. */
export interface Lookups {
  /** Negative when the picture cannot be read. */
  measurePicture(path: string): Promise<Size>;
  /**
   * Undefined when there is no such file, which makes the part "gone".
   */
  lookAtFile(path: string): Promise<FoundFile | undefined>;
  lookAtDriveFile(fileId: string): Promise<DataOf<"cabora/fetchForwardInfo"> | undefined>;
}

/** Divides a content into messages. Texts, faces and mentions in a row are one message. */
export function partsOf({ ops }: Content): Piece[][] {
  const parts: Piece[][] = [];
  for (const piece of ops) {
    const last = parts.at(-1);
    // A part with another embed never grows, because `every` fails on it. So 前, a picture and 后
    // give three parts, and two pictures in a row give two.
    if (last?.every(isInline) && isInline(piece)) last.push(piece);
    else parts.push([piece]);
  }
  // Blank parts go only after the division, so a line break between two pictures sends nothing,
  // yet blanks beside words are kept.
  return parts.filter((pieces) => !isBlank({ ops: pieces }));
}

const isInline = ({ insert }: Piece): boolean =>
  typeof insert === "string" || "emotion" in insert || "atBlot" in insert;

/**
 * Expects one part as `partsOf` makes it, since the first piece decides for all of them.
 */
export async function messageOf(pieces: Piece[], lookups: Lookups): Promise<Outgoing | Unsendable> {
  const [first] = pieces;
  if (!first) return "gone";
  // The check for a string looks needless beside `isInline`, but it tells TypeScript that the
  // insert passed to `embedOf` is an embed.
  return typeof first.insert === "string" || isInline(first) ? textOf(pieces) : embedOf(first.insert, lookups);
}

/** Leaves out line breaks at both ends. */
function textOf(pieces: Piece[]): Outgoing {
  // `itemOf` makes new objects, so the trimming below changes the message and not the draft.
  const texts = pieces.map(({ insert }) => itemOf(insert));
  // With a single piece both are the same object, which is then trimmed at both ends.
  const [first, last] = [texts[0], texts.at(-1)];
  // Spaces at the start stay, as they may be an indent; at the end they go with the line breaks.
  if (first?.type === "text") first.content = first.content.replace(/^[\r\n]+/, "");
  if (last?.type === "text") last.content = last.content.trimEnd();
  // The line break that ends a content after a mention is empty by now and would be sent as an
  // empty text.
  return { texts: texts.filter(({ content }) => content !== "") };
}

function itemOf(insert: string | Embed): OutgoingText {
  if (typeof insert === "string") return { type: "text", content: insert };
  const [kind, { userId = "", value = "", type }] = openEmbed(insert);
  if (kind === "atBlot") return { type: "atUser", content: userId };
  if (type === "emoji") return { type: "emotion", emotionType: "emoji", content: value };
  return { type: "emotion", emotionType: "pindo_emotion", content: `[${value}]` };
}

async function embedOf(insert: Embed, lookups: Lookups): Promise<Outgoing | Unsendable> {
  const [kind, data] = openEmbed(insert);
  const { title = "", desc = "", icon = "", url = "", size = "0", fileId = "" } = data;
  const [width, height] = [whole(data.width), whole(data.height)];
  switch (kind) {
    case "image": {
      const path = relativeToAbsolute(url);
      const measured = await lookups.measurePicture(path);
      // Zero counts as measured; only a negative width means failure.
      if (measured.width >= 0) return { image: { path, ...measured } };
      // Looks for the file only after measuring failed, to tell a missing file from one that is no
      // picture.
      return (await lookups.lookAtFile(path)) ? "unreadable" : "gone";
    }
    case "file": {
      const file = { name: title, size: Number(size), ...WITH_PROGRESS };
      // A file of the server is sent with its stored size and is not looked up on this machine.
      if (fileId) {
        // The code is compared as a text, because embeds hold no numbers.
        const isFolder = data.contentType === String(ContentType.CONTENT_FLODER);
        return { file: { ...file, fileId, isFolder }, messageId: data.messageId as MessageId };
      }
      const path = relativeToAbsolute(url);
      const found = await lookups.lookAtFile(path);
      if (!found) return "gone";
      // The size found now replaces the stored one: a draft that says "1" for a file of 12 bytes
      // sends 12.
      return { file: { ...file, path, size: found.size, isFolder: found.isFolder } };
    }
    case "Cabora": {
      const found = await lookups.lookAtDriveFile(fileId);
      if (!found) return "gone";
      const { dfsStoreId, storeId, encryKey } = found;
      // The name is the draft's, while size, ids and key are what the drive says now.
      return { cabora: { name: title, size: found.size, fileId: dfsStoreId, storeId, encryKey, ...WITH_PROGRESS } };
    }
    case "Notaro": {
      const shared = withShareCode({ url, notaro: JSON.parse(data.notaro ?? "{}") });
      return {
        notaro: { title, description: desc, imageUrl: icon, url: shared.url, notaro: JSON.stringify(shared.notaro) },
      };
    }
    case "forward": {
      const { sender, messageId, conversationId, forwardMessage }: ForwardRecord = JSON.parse(data.message ?? "");
      // `buildForwardMessages` also puts back the share codes that the stored record lacks.
      const forward = { ...buildForwardMessages(forwardMessage), sender };
      return { forward, messageId, sourceConversationId: conversationId };
    }
    case "Link":
      return { link: { title, description: desc, imageUrl: icon, url } };
    case "location": {
      // A missing field becomes NaN, which gives 0 for a coordinate and the usual zoom of 14 for
      // `zoom`.
      const [longitude, latitude, zoom] = [data.longitude, data.latitude, data.zoom].map(Number);
      const place = { title, name: data.address ?? "", longitude: longitude || 0, latitude: latitude || 0, icon };
      return { location: { ...place, zoom: zoomOf(zoom) } };
    }
    case "video": {
      const isSaas = data.isSass === "true";
      const film = { size, time: whole(data.time), width, height };
      const previewImageUrl = isSaas ? relativeToAbsolute(icon) : url;
      // The id is used only for films outside the cloud service. Others are sent from the file on
      // this machine, even when they have an id.
      const isKnown = !isSaas && data.videoId;
      const source = isKnown ? { videoId: data.videoId } : { path: relativeToAbsolute(data.path ?? "") };
      return { video: { ...film, previewImageUrl, ...source } };
    }
    case "emotionCustom": {
      const { groupId, emotionId } = data;
      const texts: OutgoingText[] = [{ type: "applicationEmotion", content: t("表情") }];
      const isCustomer = groupId === "collection";
      // A collected sticker has no group, and the mark before its id is removed: "!=!=:s" becomes
      // "s".
      const sticker = isCustomer
        ? { fileId: fileId.replace(CHECKED_FILE, "") }
        : { fileId, groupId, emotionId: whole(emotionId) };
      // The word in `texts` goes along with the sticker, whose picture is named in
      // `applicationEmotion`.
      return { texts, applicationEmotion: { ...sticker, isCustomer, width, height } };
    }
    default:
      return "gone";
  }
}

const WITH_PROGRESS = { isNeedUploadProgress: true, isNeedCompressProgress: true };

/**
 * Cuts off fractions and gives 0 for what is no number: "80" is 80, "3.7" is 3, and undefined is
 * 0.
 */
const whole = (text: string | undefined): number => Math.trunc(Number(text)) || 0;
