import { isTooLong } from "../../../common/messageLength.ts";
import { t } from "../translator.ts";

/** The fields of each kind of embed. All are texts, because they also stand in the text box's elements. */
const FIELDS = {
  image: ["contentType", "alt", "src", "url", "type"],
  file: ["contentType", "title", "size", "icon", "url", "fileId", "messageId"],
  Link: ["contentType", "title", "desc", "icon", "url", "imagePath"],
  emotion: ["value", "src", "type", "groupId"],
  atBlot: ["name", "userId", "type"],
  location: ["contentType", "title", "desc", "address", "icon", "latitude", "longitude", "zoom"],
  video: [
    "contentType",
    "title",
    "size",
    "icon",
    "url",
    "path",
    "mask",
    "width",
    "height",
    "time",
    "isSass",
    "videoId",
  ],
  emotionCustom: ["contentType", "alt", "value", "src", "fileId", "type", "groupId", "emotionId", "width", "height"],
  forward: ["contentType", "title", "ext", "desc", "message"],
  Notaro: ["contentType", "title", "desc", "icon", "notaro", "url", "isSass"],
  Cabora: ["contentType", "title", "size", "icon", "storeId", "url", "fileId"],
  // Not made any more. Old drafts may hold one, which is shown and never sent.
  needConfirm: [],
} as const;

export type EmbedKind = keyof typeof FIELDS;
export const embedKinds = Object.keys(FIELDS) as EmbedKind[];

export type EmbedData<Kind extends EmbedKind = EmbedKind> = { [Field in (typeof FIELDS)[Kind][number]]?: string };

export interface EmbedValue<Kind extends EmbedKind = EmbedKind> {
  data: EmbedData<Kind>;
  id?: string;
  uuid?: string;
}

/** An embed: its fields under the name of its kind. */
export type Embed = { [Kind in EmbedKind]: Record<Kind, EmbedValue<Kind>> }[EmbedKind];
export interface Piece {
  insert: string | Embed;
}

/**
 * What somebody writes, in order. Text box, drafts, copies and outgoing messages use it. Positions count the characters
 * of texts, and one for each embed.
 */
export interface Content {
  ops: Piece[];
}

type Given<Kind extends EmbedKind> = { [Field in keyof EmbedData<Kind>]: string | number | boolean };

export function embed<Kind extends EmbedKind>(kind: Kind, given: Given<Kind>): { insert: Embed } {
  const known = Object.entries(given).filter(([, value]) => value !== undefined);
  const data = Object.fromEntries(known.map(([field, value]) => [field, String(value)]));
  const id = `r${Date.now()}d${Math.ceil(Math.random() * 1000)}`;
  return { insert: { [kind]: { data, id, uuid: crypto.randomUUID() } } as Embed };
}

/** The kind and the fields of an embed. */
export function openEmbed(insert: Embed): [kind: EmbedKind, data: Readonly<Record<string, string | undefined>>] {
  const [kind, { data }] = Object.entries(insert)[0] as [EmbedKind, EmbedValue];
  return [kind, data];
}

/** Reads what was stored or copied, and leaves out everything that is no content. */
export function readContent(given: unknown): Content {
  const { ops } = (given ?? {}) as { ops?: unknown };
  return { ops: Array.isArray(ops) ? ops.flatMap(readPiece) : [] };
}

function readPiece(given: unknown): Piece[] {
  const { insert } = (given ?? {}) as { insert?: unknown };
  if (typeof insert === "string") return [{ insert }];
  const [kind, value] = Object.entries(insert ?? {})[0] ?? [];
  if (!kind || !Object.hasOwn(FIELDS, kind)) return [];
  const { data, id, uuid } = (value ?? {}) as Record<string, unknown>;
  const known = (FIELDS[kind as EmbedKind] as readonly string[]).flatMap((field) => {
    const text = (data as Record<string, unknown> | undefined)?.[field];
    return typeof text === "string" && text !== "undefined" ? [[field, text]] : [];
  });
  const ids = { ...(typeof id === "string" && { id }), ...(typeof uuid === "string" && { uuid }) };
  return [{ insert: { [kind]: { data: Object.fromEntries(known), ...ids } } as Embed }];
}

export function lengthOf({ ops }: Content): number {
  return ops.reduce((total, { insert }) => total + (typeof insert === "string" ? insert.length : 1), 0);
}

/** Whether there is nothing but spaces and line breaks. */
export const isBlank = ({ ops }: Content): boolean =>
  ops.every(({ insert }) => (typeof insert === "string" ? insert.trim() === "" : "needConfirm" in insert));

/** Adds pieces where the cursor of the text box would be, before the line break that ends its content. */
export function joined({ ops }: Content, pieces: readonly Piece[]): Content {
  const last = ops.at(-1)?.insert;
  if (typeof last !== "string" || !last.endsWith("\n")) return { ops: [...ops, ...pieces] };
  const before = last === "\n" ? [] : [{ insert: last.slice(0, -1) }];
  return { ops: [...ops.slice(0, -1), ...before, ...pieces] };
}

/** Adds a line break at the end, as the text box has it. */
export function asLines({ ops }: Content): Content {
  const last = ops.at(-1)?.insert;
  return { ops: typeof last === "string" && last.endsWith("\n") ? ops : [...ops, { insert: "\n" }] };
}

/** Why this cannot be sent; nothing when it can. */
export function objectionTo(content: Content): string | undefined {
  if (isBlank(content)) return t("不能发送空白消息");
  const texts = content.ops.flatMap(({ insert }) => (typeof insert === "string" ? insert : []));
  const faces = content.ops.filter(({ insert }) => typeof insert !== "string" && "emotion" in insert).length;
  return isTooLong(texts, faces) ? t("发送消息内容超长，请分条发送") : undefined;
}

/** The text in one line, for the conversation's row. */
export function displayText({ ops }: Content): string {
  return ops
    .map(({ insert }) => (typeof insert === "string" ? insert.replace(/[\r\n]/g, "") : briefOf(insert)))
    .join("")
    .trim();
}

function briefOf(insert: Embed): string {
  const [kind, { title, value, type, name }] = openEmbed(insert);
  switch (kind) {
    case "emotion":
      return type === "emoji" ? t("[表情]") : `[${value}]`;
    case "image":
      return t("[图片]");
    case "Link":
    case "Notaro":
    case "Cabora":
      return t("[链接]");
    case "atBlot":
      return `@${name} `;
    case "emotionCustom":
      return value ? `[${value}]` : t("[自定义表情]");
    case "needConfirm":
      return t("[回执消息]");
    case "video":
      return t("[视频]");
    case "location":
      return t("[位置]");
    default:
      return `[${title}]`;
  }
}

/** Plain text for other programs. */
export function plainTextOf({ ops }: Content): string {
  const texts = ops.map(({ insert }) => {
    if (typeof insert === "string") return insert;
    const [kind, { value, type, name, url }] = openEmbed(insert);
    if (kind === "Link" || kind === "Notaro") return url;
    if (kind === "emotion") return type === "emoji" ? value : `[${value}]`;
    return kind === "atBlot" ? `@${name}` : "";
  });
  return texts.join("");
}
