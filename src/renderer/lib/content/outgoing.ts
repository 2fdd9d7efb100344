import type { OutgoingContent, OutgoingText } from "../../../bridge/commands/message.ts";
import type { Size } from "../../../bridge/geometry.ts";
import type { MessageId } from "../../../bridge/ids.ts";
import { relativeToAbsolute } from "../filePathUtil.ts";
import { t } from "../translator.ts";
import { type Content, type Embed, isBlank, openEmbed, type Piece } from "./content.ts";

export type Outgoing = OutgoingContent & { messageId?: MessageId };

/** The pieces of each message of which a content consists, in order. Texts, faces and mentions in a row are one. */
export function partsOf({ ops }: Content): Piece[][] {
  const parts: Piece[][] = [];
  for (const piece of ops) {
    const last = parts.at(-1);
    if (last?.every(isInline) && isInline(piece)) last.push(piece);
    else parts.push([piece]);
  }
  return parts.filter((pieces) => !isBlank({ ops: pieces }));
}

const isInline = ({ insert }: Piece): boolean =>
  typeof insert === "string" || "emotion" in insert || "atBlot" in insert;

type MeasurePicture = (path: string) => Promise<Size>;

/** Nothing for what cannot be sent any more. */
export async function messageOf(pieces: Piece[], measure: MeasurePicture): Promise<Outgoing | undefined> {
  const [first] = pieces;
  if (!first) return undefined;
  return typeof first.insert === "string" || isInline(first) ? textOf(pieces) : embedOf(first.insert, measure);
}

/** Without the line breaks around it. */
function textOf(pieces: Piece[]): Outgoing {
  const texts = pieces.map(({ insert }) => itemOf(insert));
  const [first, last] = [texts[0], texts.at(-1)];
  if (first?.type === "text") first.content = first.content.replace(/^[\r\n]+/, "");
  if (last?.type === "text") last.content = last.content.trimEnd();
  return { texts: texts.filter(({ content }) => content !== "") };
}

function itemOf(insert: string | Embed): OutgoingText {
  if (typeof insert === "string") return { type: "text", content: insert };
  const [kind, { userId = "", value = "", type }] = openEmbed(insert);
  if (kind === "atBlot") return { type: "atUser", content: userId };
  if (type === "emoji") return { type: "emotion", emotionType: "emoji", content: value };
  return { type: "emotion", emotionType: "pindo_emotion", content: `[${value}]` };
}

async function embedOf(insert: Embed, measure: MeasurePicture): Promise<Outgoing | undefined> {
  const [kind, data] = openEmbed(insert);
  const { title = "", desc = "", icon = "", url = "", size = "0", fileId = "" } = data;
  const { width, height } = {
    width: Math.trunc(Number(data.width)) || 0,
    height: Math.trunc(Number(data.height)) || 0,
  };
  switch (kind) {
    case "image": {
      const path = relativeToAbsolute(url);
      return { image: { path, ...(await measure(path)) } };
    }
    case "file": {
      const file = { name: title, size: Number(size), isNeedUploadProgress: true, isNeedCompressProgress: true };
      if (fileId) return { file: { ...file, fileId }, messageId: data.messageId as MessageId };
      const path = relativeToAbsolute(url);
      return path.startsWith("/") ? { file: { ...file, path } } : undefined;
    }
    case "Link":
      return { link: { title, description: desc, imageUrl: icon, url } };
    case "location": {
      const [longitude, latitude, zoom] = [data.longitude, data.latitude, data.zoom].map(Number);
      const place = { title, name: data.address ?? "", longitude: longitude || 0, latitude: latitude || 0, icon };
      return { location: { ...place, zoom: zoom && zoom > 0 ? Math.trunc(zoom) : NEAR } };
    }
    case "video": {
      const isSaas = data.isSass === "true";
      const film = { size, time: Math.trunc(Number(data.time)) || 0, width, height };
      const previewImageUrl = isSaas ? relativeToAbsolute(icon) : url;
      const isKnown = !isSaas && data.videoId;
      const source = isKnown ? { videoId: data.videoId } : { path: relativeToAbsolute(data.path ?? "") };
      return { video: { ...film, previewImageUrl, ...source } };
    }
    case "emotionCustom": {
      const { groupId, emotionId } = data;
      const texts: OutgoingText[] = [{ type: "applicationEmotion", content: t("表情") }];
      const isCustomer = groupId === "collection";
      const sticker = isCustomer
        ? { fileId: fileId.replace("!=!=:", "") }
        : { fileId, groupId, emotionId: Math.trunc(Number(emotionId)) };
      return { texts, applicationEmotion: { ...sticker, isCustomer, width, height } };
    }
    default:
      return undefined;
  }
}

/** Of a place on a map that nobody has looked at. */
const NEAR = 14;
