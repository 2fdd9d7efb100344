import { escapeHTML } from "../markup.ts";
import { emoji, getPindoEmotion, pindo_emotion_HD, pindo_emotion_SD } from "./emotionData.ts";

const PICTOGRAPH = String.raw`\p{Extended_Pictographic}[\p{Emoji_Modifier}\uFE0F\u{E0020}-\u{E007F}]*`;
/**
 * Matches whole emoji: a family is one emoji, although it consists of several. The built-in class `RGI_Emoji` would
 * take longer to compile than a chat takes to open.
 */
const EMOJI = new RegExp(String.raw`\p{RI}{2}|[#*\d]\uFE0F?\u20E3|${PICTOGRAPH}(?:\u200D${PICTOGRAPH})*`, "gu");
const TAG_OR_EMOJI = new RegExp(`<[^<>]*>|${EMOJI.source}`, "gu");
const EMOTION_TAG = /<img class="message_item_emotion(?:_emoji)?" src="([\w/.@]+)"(?: alt="[^"<>]*")?\s*\/?>/g;

const characters = new Set(Object.values(emoji));

/** Replaces each emoji for which the client has a picture. */
export function replaceEmoji(text: string, replacement: (character: string) => string): string {
  return text.replace(EMOJI, (character) => (characters.has(character) ? replacement(character) : character));
}

/** Replaces emoji in markup by pictures. Addresses are not changed. */
export function withEmojiPictures(markup: string): string {
  return markup.replace(TAG_OR_EMOJI, (part) => (characters.has(part) ? emotionMarkup(part) : part));
}

/** The picture of a face, whose name is in square brackets, or of an emoji. Other text is returned as text. */
export function emotionMarkup(emotion: string): string {
  const name = emotion.replace(/[[\]]/g, "");
  const emojiPicture = pictureOf(name, emoji);
  if (emojiPicture) return `<img class="message_item_emotion_emoji" src="${emojiPicture}">`;
  const face = pictureOf(name, getPindoEmotion());
  return face ? `<img class="message_item_emotion" src="${face}">` : escapeHTML(emotion);
}

/** Adds texts to the pictures in markup, for screen readers and for copying. */
export function withSpokenEmotions(markup = ""): string {
  return markup.replace(EMOTION_TAG, (tag, picture: string) => {
    const said = meaningOf(picture);
    return said ? `${tag.replace(/\s*\/?>$/, "")} alt="${said}">` : tag;
  });
}

/** Some names belong to two pictures: the last one is used. */
function pictureOf(name: string, table: Readonly<Record<string, string>>): string | undefined {
  return Object.keys(table).findLast((picture) => table[picture] === name);
}

/** Replaces pictures in markup by the texts that were sent. */
export function getEmotionStrFromHtmlStr(markup = ""): string {
  return markup.replace(EMOTION_TAG, (tag, picture: string) => meaningOf(picture) ?? tag);
}

function meaningOf(picture: string): string | undefined {
  const face = pindo_emotion_SD[picture] ?? pindo_emotion_HD[picture];
  return face ? `[${face}]` : emoji[picture];
}
