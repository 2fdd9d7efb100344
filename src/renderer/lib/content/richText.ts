import type { RichTextItem } from "../../../bridge/pageMessage.ts";
import { emoji, getPindoEmotion } from "../message/emotionData.ts";
import { getAtagContent } from "../message/plainText.ts";
import { embed, type Piece } from "./content.ts";

/** What a text message says, to be written once more. Applications write with tags. */
export function piecesOfText(items: readonly RichTextItem[], { isTagged = false } = {}): Piece[] {
  return items.flatMap((item): Piece[] => {
    if ("text" in item) return [{ insert: isTagged ? getAtagContent(item.text) : item.text }];
    if ("emotion" in item) return faceNamed(item.emotion.replace(/^\[|\]$/g, ""));
    const mention = embed("atBlot", { name: item.atUserName ?? "", userId: item.atUserId, type: "mention" });
    return [mention, { insert: " " }];
  });
}

/** Nobody knows what an unknown one looked like. */
function faceNamed(value: string): Piece[] {
  for (const [type, table] of [
    ["emoji", emoji],
    ["pindo_emotion", getPindoEmotion()],
  ] as const) {
    const src = Object.keys(table).find((picture) => table[picture] === value);
    if (src) return [embed("emotion", { value, src, type })];
  }
  return [];
}

/** Mentions in it are words: nobody is called by a quotation. */
export function quotation(items: readonly RichTextItem[], options: { isTagged: boolean }): Piece[] {
  const spoken = items.map((item) => ("atUserId" in item ? { text: `@${item.atUserName ?? ""} ` } : item));
  return [{ insert: "“" }, ...piecesOfText(spoken, options), { insert: "”\n------\n" }];
}
