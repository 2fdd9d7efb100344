import type { RichTextItem } from "../../../bridge/pageMessage.ts";
import { emoji, getPindoEmotion } from "../message/emotionData.ts";
import { getEmotionStrFromHtmlStr } from "../message/emotions.ts";
import { getAtagContent } from "../message/plainText.ts";
import { embed, type Piece } from "./content.ts";
import { mentionPiece } from "./embeds.ts";

/** Matches whole emoji: a family is one emoji, even if there are pictures of its members. */
const EMOJI = /(\p{RGI_Emoji}|\p{Extended_Pictographic})/v;

/** The content of a text message, for writing it again. Applications write with tags. */
export function piecesOfText(items: readonly RichTextItem[], { isTagged = false } = {}): Piece[] {
  return items.flatMap((item, at): Piece[] => {
    if ("text" in item) return withFaces(isTagged ? getAtagContent(item.text) : item.text, EMOJI, faceNamed);
    // An unknown face is left out.
    if ("emotion" in item) return [faceNamed(item.emotion) ?? []].flat();
    const mention = mentionPiece(item.atUserId, item.atUserName ?? "");
    // Text stays as it was written: a message shows it apart from the mention in any case.
    const next = items[at + 1];
    return next && "text" in next ? [mention] : [mention, { insert: " " }];
  });
}

/** Whether the text behind a mention begins with a blank. */
const isApart = (next: RichTextItem | undefined): boolean =>
  next !== undefined && "text" in next && /^\s/.test(next.text);

/** Mentions become plain words, so that a quotation notifies nobody. */
export function quotation(items: readonly RichTextItem[], options: { isTagged: boolean }): Piece[] {
  const spoken = items.map((item, at) =>
    "atUserId" in item ? { text: `@${item.atUserName ?? ""}${isApart(items[at + 1]) ? "" : " "}` } : item,
  );
  return [{ insert: "“" }, ...piecesOfText(spoken, options), { insert: "”\n------\n" }];
}

const FACE_TAG = /(<img class="message_item_emotion(?:_emoji)?" src="[\w/.@]+"\s*\/?>)/;
const LINK_SPAN = /<span class="span_link_msg" [^<>]*>([^<>\s]+)<\/span>/g;

/** Content of text that was dragged out of a message. Only the client's faces and links count as markup. */
export function piecesOfMarkup(markup: string): Piece[] {
  return withFaces(markup.replace(LINK_SPAN, "$1"), FACE_TAG, (tag) => faceNamed(getEmotionStrFromHtmlStr(tag)));
}

/** Content of text that was copied out of a message, with faces as names. */
export function piecesOfSpokenText(text: string): Piece[] {
  return withFaces(text, /(\[[^[\]\s]+\])/, faceNamed);
}

/** `pattern` has a group for what may be a face. */
function withFaces(text: string, pattern: RegExp, faceOf: (found: string) => Piece | undefined): Piece[] {
  return text.split(pattern).flatMap((insert, at) => (at % 2 === 1 && faceOf(insert)) || (insert ? { insert } : []));
}

/** Finds a face by its name, with or without brackets, or an emoji. */
function faceNamed(name: string): Piece | undefined {
  const value = name.replace(/^\[|\]$/g, "");
  for (const [type, table] of [
    ["emoji", emoji],
    ["pindo_emotion", getPindoEmotion()],
  ] as const) {
    const src = Object.keys(table).find((picture) => table[picture] === value);
    if (src) return embed("emotion", { value, src, type });
  }
  return undefined;
}
