/*
 * Turns the rich items of a message into markup for the page and plain text, and records where
 * mentions stand in the markup. Names are resolved first and stored in the items, because both
 * texts read them from there. Each item is then rendered by its kind, and a group notice gets a
 * labelled container around the result.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { PageMessage, RichTextItem } from "../../../bridge/pageMessage.ts";
import { UserType } from "../../../common/codes/user.ts";
import { fomateName, type NameOrder, nickNameInConv } from "../conversation/userNames.ts";
import { converToLinkMsg } from "../links/convert.ts";
import { escapeHTML } from "../markup.ts";
import { t } from "../translator.ts";
import { type UsersById, userPool } from "../userPool.ts";
import { emotionMarkup, withEmojiPictures } from "./emotions.ts";
import { isGroupNotice } from "./state.ts";

/** The user id that mentions everybody. */
export const EVERYBODY = "0";

export type Rendered = Required<Pick<PageMessage, "msgStr" | "originalStr" | "mentions">>;

/** Adds the text as markup and as plain text. The names of mentioned people are written into its items. */
export async function postProcessRichMessage(
  message: Partial<PageMessage>,
  conversation: ConversationRecord | undefined,
  order: NameOrder,
): Promise<Rendered> {
  const { richMessage = [], senderType = UserType.kNormal } = message;
  // This has to finish before the loop, as a mention that has no name yet would be rendered as a
  // bare @.
  await nameMentions(richMessage, conversation, order);
  const isPerson = senderType === UserType.kNormal || senderType === UserType.kOuterUser;
  // Pieces are joined before links are looked for, since an address split over two items would not
  // be complete in either.
  const items = isPerson ? richMessage : joinTexts(richMessage);
  const mentions: Rendered["mentions"] = [];
  let msgStr = isGroupNotice(message) ? noticeOpening() : "";
  for (const item of items) {
    const from = msgStr.length;
    if ("emotion" in item) msgStr += emotionMarkup(item.emotion);
    else if ("text" in item)
      msgStr += withEmojiPictures(converToLinkMsg(item.text, isPerson, conversation, senderType));
    else {
      msgStr += escapeHTML(plainText(item));
      mentions.push({ userId: item.atUserId, from, to: msgStr.trimEnd().length });
    }
  }
  // Closes the two spans that noticeOpening leaves open: the inner one and the container.
  if (isGroupNotice(message)) msgStr += "</span></span>";
  return { msgStr, originalStr: items.map(plainText).join(""), mentions };
}

export function plainText(item: RichTextItem): string {
  if ("atUserId" in item) return `@${item.atUserName ?? ""} `;
  return "emotion" in item ? item.emotion : item.text;
}

/** Uses their nicknames in the group. */
export async function nameMentions(
  items: RichTextItem[],
  conversation: ConversationRecord | undefined,
  order: NameOrder,
): Promise<void> {
  // The filter keeps the same objects, so the names set below end up in the caller's items.
  const mentions = items.filter((item) => "atUserId" in item);
  // The id for everybody belongs to no user and is left out. If no other ids remain, the pool is
  // not asked at all.
  const userIds = mentions.flatMap(({ atUserId }) => (atUserId === EVERYBODY ? [] : atUserId));
  const users: UsersById = userIds.length > 0 ? await userPool.getsByUserIdArr(userIds) : {};
  for (const mention of mentions) {
    const { atUserId: id } = mention;
    // An unknown user without a nickname keeps the name that came with the item.
    if (id === EVERYBODY) mention.atUserName = t("所有人");
    else mention.atUserName = nickNameInConv(conversation, id) || fomateName(users[id], order) || mention.atUserName;
  }
}

/** Applications send links in several pieces. */
function joinTexts(items: RichTextItem[]): RichTextItem[] {
  const joined: RichTextItem[] = [];
  for (const item of items) {
    const last = joined.at(-1);
    // A new object takes the place of the last one, so the message's own items are not changed by
    // the joining.
    if (last && "text" in last && "text" in item) joined.splice(-1, 1, { text: last.text + item.text });
    else joined.push(item);
  }
  return joined;
}

function noticeOpening(): string {
  const label = `<span class="message_item_notice">${escapeHTML(t("群公告"))}</span>`;
  return `<span class="message_item_notice_container">${label}<span>`;
}
