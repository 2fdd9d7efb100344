/*
 * Turns messages into short texts for cards: one line per message of a forwarded record, and the
 * title of such a record. For the lines, the senders of all chosen messages are looked up
 * together, then each message gets a name and a content, where rich text goes before the table of
 * rules. The finished lines are kept in a module-wide map until it is cleared or their making
 * fails. Titles are built separately, from the conversation and the users already cached.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageForwardedMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { getUserIdFromSingleConv } from "../conversation/conversationNames.ts";
import { isGroupConversation, isSingleConversation } from "../conversation/rules.ts";
import { inConversation, latinName, readableName, userShowName, type Viewer } from "../conversation/userNames.ts";
import * as is from "../message/kinds.ts";
import { getAtagContent } from "../message/plainText.ts";
import { formatMsgItem } from "../message/records.ts";
import { EVERYBODY, nameMentions, plainText } from "../message/richText.ts";
import { t } from "../translator.ts";
import { userPool } from "../userPool.ts";

/**
 * One line of a card. Both texts are already in the form to be shown, and `from` is empty when no
 * name was found.
 */
export interface Brief {
  from: string;
  content: string;
}

/** The first rule that holds gives the text. */
const CONTENTS: [rule: is.MessageRule, describe: (item: PageForwardedMessage) => string][] = [
  [is.isTextMsg, ({ originalStr = "" }) => originalStr],
  [is.isFileMsg, ({ name }) => t("[文件]{a}", { a: name })],
  [is.isForwardMsg, () => t("[历史消息]")],
  [is.isVideoMsg, () => t("[视频]")],
  [is.isLocationMsg, () => t("[位置]")],
  [is.isImageMsg, () => t("[图片]")],
  [is.isLinkMsg, ({ title }) => t("[链接] {a}", { a: title })],
  [is.isArticleMsg, () => t("[文章]")],
  [is.isVoiceMsg, () => t("[语音]")],
  [is.isMinProgrameShareMsg, () => t("[小程序]")],
  [is.isCaboraFileMsg, ({ name }) => t("[文件]{a}", { a: name })],
  [is.isNotaroMsg, ({ notaro, title = "" }) => (notaro?.documentType === 0 ? t("[文档]") : t("[表格]")) + title],
  [is.isStickerMsg, ({ emotionDescription }) => `[${emotionDescription || t("个性表情")}]`],
];

/** The first messages of a forwarded record, each in one line. */
export async function buildBriefForForwardMsgs(
  message: Partial<PageMessage>,
  viewer: Viewer,
  { most, conversation }: { most?: number; conversation?: ConversationRecord } = {},
): Promise<Brief[]> {
  // Without `most` the slice takes all messages. A message without a forwarded record gives no
  // items, and so no lines.
  const items = (message.forwardMessage?.messages ?? []).slice(0, most).map(formatMsgItem);
  // One request serves all lines, so a person who wrote several messages is not asked for
  // separately per message.
  const users = await userPool.getsByUserIdArr(items.flatMap(sendersOf));
  return Promise.all(
    items.map(async (item) => {
      // Unknown ids drop out, so the first id with a user wins, in the order that `sendersOf`
      // gives.
      const user = sendersOf(item).flatMap((id) => users[id] ?? [])[0];
      const place = { conversation, useNickname: item.showConvNickName };
      // Stays undefined without a user. With one, an empty display name falls back to the name in
      // the message.
      const shown = user && (userShowName(inConversation(user, conversation), viewer, place) || item.from);
      const from = user ? shown : item.senderName || item.from || item.name;
      return { from: from ?? "", content: await contentOf(item, conversation, viewer) };
    }),
  );
}

/** People outside have an id of the cloud service. */
function sendersOf({ sender, saasUin, uin }: PageForwardedMessage): UserId[] {
  // A message may carry several ids for its sender. Missing ones and the id that stands for
  // everybody name no single person, so they are not looked up.
  return [sender, saasUin, uin].filter((id): id is UserId => Boolean(id) && id !== EVERYBODY);
}

/**
 * Rich text wins over the kind of the message, so the table is consulted only when there are no
 * rich parts.
 */
async function contentOf(
  item: PageForwardedMessage,
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
): Promise<string> {
  const { richMessage = [] } = item;
  if (richMessage.length > 0) {
    // Must finish before the parts become text: its result is not used, so it counts through what
    // it does to the parts.
    await nameMentions(richMessage, conversation, viewer);
    return getAtagContent(richMessage.map(plainText).join(""), false);
  }
  // The empty array lets the destructuring succeed when no rule holds, and `describe` is then
  // undefined. A text message with an empty string keeps its empty line, because `??` replaces
  // just null and undefined.
  const [, describe] = CONTENTS.find(([rule]) => rule(item)) ?? [];
  return describe?.(item) ?? t("[暂不支持的消息类型]");
}

/**
 * Holds promises rather than finished lines, so that cards drawn while the first call is still
 * running share its work.
 */
const briefs = new Map<string, Promise<Brief[]>>();

/** Cards are drawn often, so the lines of each record are made once. */
export async function getForwardMsgsBrief(
  message: PageMessage,
  viewer: Viewer,
  place: { most?: number; conversation?: ConversationRecord },
): Promise<Brief[]> {
  // The viewer and the place are not in the key: the call that makes the lines decides them for
  // later calls, until the cache is cleared.
  const key = `${message.conversationId}:${message.messageId}`;
  const brief = briefs.get(key) ?? buildBriefForForwardMsgs(message, viewer, place);
  briefs.set(key, brief);
  try {
    return await brief;
  } catch (cause) {
    // A failed promise would otherwise be handed to every later call. Without it the next drawing
    // tries again.
    briefs.delete(key);
    throw cause;
  }
}

export function clearForwardMsgsBriefFromCache(): void {
  // Calls that already wait for their lines still get them, since they hold the promise
  // themselves.
  briefs.clear();
}

/** The title for a record of messages from this conversation, as the engine gives it too. */
export function getForwardMsgTitle(conversation: ConversationRecord, peer: Partial<UserRecord> | undefined): string {
  if (isGroupConversation(conversation)) return t("群聊的聊天记录");
  const names = namesForTitle(conversation, peer);
  // Without a name the general title is used, so that no title begins with a gap.
  return names ? t("{names}的聊天记录", { names }) : t("聊天记录");
}

/** Who has written the messages of a record. Empty for a group, which is not named. */
export function namesForTitle(conversation: ConversationRecord, peer: Partial<UserRecord> | undefined): string {
  if (isGroupConversation(conversation)) return "";
  // In a single chat the other person's name may not be loaded yet.
  const other = getUserIdFromSingleConv(conversation, peer?.userId);
  const known = other ? userPool.getCachedByUserId(other) : undefined;
  // The Latin name of the cached user comes first, then the name of the conversation, which also
  // serves when the user is not cached.
  const name = latinName(known) || conversation.name || known?.name || "";
  // Only a single chat names two people; other kinds that reach this line give one name, which may
  // be empty.
  return isSingleConversation(conversation) ? t("{a}和{b}", { a: name, b: readableName(peer) }) : name;
}
