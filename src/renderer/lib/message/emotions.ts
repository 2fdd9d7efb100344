import { escapeHTML } from "../markup.ts";
import { emoji, getPindoEmotion, pindo_emotion_HD, pindo_emotion_SD } from "./emotionData.ts";

const PICTOGRAPH = String.raw`\p{Extended_Pictographic}[\p{Emoji_Modifier}\uFE0F\u{E0020}-\u{E007F}]*`;
/**
 * Whole emoji: a family or a coloured hand is one, though it is made of several that we have pictures of. By their
 * form: the language's own list of them, `RGI_Emoji`, takes longer to compile than a chat to open.
 */
const EMOJI = new RegExp(String.raw`\p{RI}{2}|[#*\d]\uFE0F?\u20E3|${PICTOGRAPH}(?:\u200D${PICTOGRAPH})*`, "gu");
const TAG_OR_EMOJI = new RegExp(`<[^<>]*>|${EMOJI.source}`, "gu");
const EMOTION_TAG = /<img class="message_item_emotion(?:_emoji)?" src="([\w/.@]+)"(?: alt="[^"<>]*")?\s*\/?>/g;

const characters = new Set(Object.values(emoji));

/** Puts something in the place of each emoji that the client has a picture of. */
export function replaceEmoji(text: string, replacement: (character: string) => string): string {
  return text.replace(EMOJI, (character) => (characters.has(character) ? replacement(character) : character));
}

/** Pictures for the emoji in markup. Addresses in it stay as they are. */
export function withEmojiPictures(markup: string): string {
  return markup.replace(TAG_OR_EMOJI, (part) => (characters.has(part) ? emotionMarkup(part) : part));
}

/** The picture of a face, whose name comes in square brackets, or of an emoji. What is neither is text. */
export function emotionMarkup(emotion: string): string {
  const name = emotion.replace(/[[\]]/g, "");
  const emojiPicture = pictureOf(name, emoji);
  if (emojiPicture) return `<img class="message_item_emotion_emoji" src="${emojiPicture}">`;
  const face = pictureOf(name, getPindoEmotion());
  return face ? `<img class="message_item_emotion" src="${face}">` : escapeHTML(emotion);
}

/** For markup that is shown: what a picture says is read out to those who do not see it, and copied as text. */
export function withSpokenEmotions(markup = ""): string {
  return markup.replace(EMOTION_TAG, (tag, picture: string) => {
    const said = meaningOf(picture);
    return said ? `${tag.replace(/\s*\/?>$/, "")} alt="${said}">` : tag;
  });
}

/** Some names stand for two pictures: the last one is shown. */
function pictureOf(name: string, table: Readonly<Record<string, string>>): string | undefined {
  return Object.keys(table).findLast((picture) => table[picture] === name);
}

/** Markup with each picture turned back into what was sent. */
export function getEmotionStrFromHtmlStr(markup = ""): string {
  return markup.replace(EMOTION_TAG, (tag, picture: string) => meaningOf(picture) ?? tag);
}

function meaningOf(picture: string): string | undefined {
  const face = pindo_emotion_SD[picture] ?? pindo_emotion_HD[picture];
  return face ? `[${face}]` : emoji[picture];
}
