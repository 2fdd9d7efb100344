import { defineStore } from "pinia";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeMainWindow, ipcSend } from "../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { bigIntMoreThanOther } from "../../../common/bigIntTool.ts";
import { customizationConfig } from "../../../common/customizationConfig.ts";
import { getMessageAbstract } from "../../lib/conversation/abstracts.ts";
import { getConvDisplayName } from "../../lib/conversation/conversationNames.ts";
import {
  ipcGetConversationById,
  ipcGetConversationUnreadCountByConversationId,
} from "../../lib/conversation/requests.ts";
import { isGroupConversation, isSingleConversation } from "../../lib/conversation/rules.ts";
import { nickNameInConv, userDisplayName } from "../../lib/conversation/userNames.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { getIsControlMsg } from "../../lib/message/events.ts";
import { isRedPacket } from "../../lib/message/kinds.ts";
import { EVERYBODY } from "../../lib/message/richText.ts";
import { isEnterNeedReadMode, isRevoke } from "../../lib/message/state.ts";
import { getConversationMessages } from "../../lib/messageAccess/messages.ts";
import { playNewMessageSound } from "../../lib/newMessageSound.ts";
import { i18n, t } from "../../lib/translator.ts";
import { userPool } from "../../lib/userPool.ts";
import { getItem } from "../../lib/userSetting.ts";
import { SEEN_AFTER_MS } from "../seen.ts";
import { unitMixin } from "../unitMixin.ts";
import { currentViewer } from "../viewer.ts";
import { useMessage } from "./Message.ts";
import { useUser } from "./User.ts";
import { useWorkbench } from "./Workbench.ts";

/** What comes within this time is told together, so that many messages do not cause many notices and sounds. */
const TELLS_EVERY_MS = 1000;
/** Within this time the engine knows that a message in sight was seen. */
const READ_WITHIN_MS = 3 * SEEN_AFTER_MS;
/** Of a recalled message's chat at most so many others are looked through for one to tell of. */
const MOST_ASKED = 20;

type Conversation = Readonly<ConversationRecord>;

/** Who is told of new messages while the main window is out of sight or not in use, and how. */
export const useNotification = defineStore("Notification", () => {
  let arrived: PageMessage[] = [];
  let isTelling = false;
  /** The latest message that the person was told of, for each conversation that is unread since. */
  const told = new Map<ConversationId, MessageId>();

  async function showMsgNotification({ messages }: { messages: PageMessage[] }): Promise<void> {
    arrived.push(...messages);
    if (isTelling) return;
    isTelling = true;
    while (arrived.length > 0) {
      const news = arrived;
      arrived = [];
      const hasTold = await tell(news).catch(reportError);
      if (hasTold) await new Promise((resolve) => setTimeout(resolve, TELLS_EVERY_MS));
    }
    isTelling = false;
  }

  /** Tells of the latest message of each conversation that may disturb the person. Answers whether there was one. */
  async function tell(messages: PageMessage[]): Promise<boolean> {
    const isAway = useMessage().isAway;
    if (!isAway && (await isWindowInUse())) return false;
    const mayBeRead = !isAway && (await isSmallWindowInUse());
    if (mayBeRead) await new Promise((resolve) => setTimeout(resolve, READ_WITHIN_MS));
    const heard = await withoutDisturbing(messages);
    const latest = new Map<ConversationId, [PageMessage, Conversation]>();
    for (const message of heard) {
      const { conversationId: id } = message;
      const conversation = conversation_cache.peekConv(id) ?? (await ipcGetConversationById(id));
      if (conversation && (!conversation.isBlocked || isMentioned(message))) latest.set(id, [message, conversation]);
    }
    if (mayBeRead) {
      for (const [id, [message]] of latest) if (!isUnread(message, await ipcGetConversationById(id))) latest.delete(id);
    }
    if (latest.size === 0) return false;
    await show([...latest.values()]);
    if (await getItem("isShowTips")) playNewMessageSound();
    return true;
  }

  async function show(news: [PageMessage, Conversation][]): Promise<void> {
    for (const [{ conversationId, messageId }] of news) told.set(conversationId, messageId);
    const calls = await Promise.all(news.map((one) => callTo(...one)));
    for (const { notice, entry } of calls) {
      const { conversationId } = entry;
      if (!told.has(conversationId)) continue; // it was read in the meantime
      ipcSend("pushNotification", { ...notice, silent: true }, conversationId);
      ipcSend("addTrayMessage", entry);
    }
  }

  /** A notice of a message that was recalled gives way to the newest one that is left. */
  async function messagesRecalled(messages: readonly PageMessage[]): Promise<void> {
    for (const { conversationId, messageId } of messages) {
      if (told.get(conversationId) !== messageId) continue;
      const left = await newestUnread(conversationId);
      if (told.get(conversationId) !== messageId) continue;
      if (left) await show([left]);
      else withdraw(conversationId);
    }
  }

  function withdraw(conversationId: ConversationId): void {
    if (told.delete(conversationId)) ipcSend("addTrayMessage", { conversationId, unreadCount: 0 });
  }

  /** Takes back the notices of conversations that were read here or on another device. */
  function conversationsChanged(conversations: Pick<ConversationRecord, "conversationId" | "unreadCount">[]): void {
    for (const { conversationId, unreadCount } of conversations) {
      if (unreadCount === 0) withdraw(conversationId);
    }
  }

  return { showMsgNotification, conversationsChanged, messagesRecalled };
});

async function callTo(message: PageMessage, conversation: Conversation) {
  const { conversationId, conversationType, externalType, hasAtMe, hasAtAll } = conversation;
  const [notice, unread] = await Promise.all([
    noticeOf(message, conversation),
    ipcGetConversationUnreadCountByConversationId(conversationId),
  ]);
  const about = { conversationId, conversationType, externalType, hasAtMe, hasAtAll };
  return { notice, entry: { ...about, ...notice, unreadCount: unread || 1 } };
}

/** Whether another window of the client has the keys, in which the chat may be open too. */
async function isSmallWindowInUse(): Promise<boolean> {
  const focused: unknown = await ipcInvoke("get_cur_window");
  return typeof focused === "number" && focused > 0;
}

/** Whether the message is newer than all that were seen. The next ones may have come already. */
function isUnread({ messageId }: PageMessage, conversation: Conversation | undefined): boolean {
  const { firstUnreadId } = conversation ?? {};
  return Boolean(firstUnreadId) && bigIntMoreThanOther(messageId, firstUnreadId!) !== -1;
}

async function newestUnread(id: ConversationId): Promise<[PageMessage, Conversation] | undefined> {
  const conversation = (await isWindowInUse()) ? undefined : await ipcGetConversationById(id);
  if (!conversation?.unreadCount) return undefined;
  const latest = (await getConversationMessages(id, { count: MOST_ASKED })) ?? [];
  const unread = latest.filter((message) => isUnread(message, conversation));
  const left = (await withoutDisturbing(unread)).filter(
    (message) => !isRevoke(message) && (!conversation.isBlocked || isMentioned(message)),
  );
  const newest = left.at(-1);
  return newest && [newest, conversation];
}

async function isWindowInUse(): Promise<boolean> {
  const [isFocused, isMinimized] = await Promise.all([
    ipcInvokeMainWindow("isFocused"),
    ipcInvokeMainWindow("isMinimized"),
  ]);
  return isFocused === true && isMinimized !== true;
}

/**
 * Leaves out events, the person's own messages and answered calls. During a break only important contacts are told of.
 */
async function withoutDisturbing(messages: PageMessage[]): Promise<PageMessage[]> {
  const { currUserInfo, isResting } = useUser();
  const important = isResting ? ((await ipcGetGlobalAttr("importantUserIds")) ?? []) : [];
  return messages.filter(
    (message) =>
      message.sender !== currUserInfo.userId &&
      message.hasRead !== 1 &&
      (!getIsControlMsg(message.contentType) || isRedPacket(message)) &&
      (!isResting || important.includes(message.sender)),
  );
}

function isMentioned({ richMessage = [] }: PageMessage): boolean {
  const me = useUser().currUserInfo.userId;
  return richMessage.some((item) => "atUserId" in item && (item.atUserId === EVERYBODY || item.atUserId === me));
}

async function noticeOf(message: PageMessage, conversation: Conversation): Promise<{ title: string; body: string }> {
  const sender = await userPool.getByUserId(message.sender, { needAvatar: false });
  const name = sender ? nameOf(sender, conversation) : "";
  const title = isSingleConversation(conversation)
    ? name
    : await getConvDisplayName(conversation, currentViewer(), useWorkbench().getAppById);
  return {
    title: title || customizationConfig[i18n.locale].appName,
    body: await bodyOf(message, conversation, name || title),
  };
}

function nameOf(user: UserRecord, conversation: Conversation): string {
  return userDisplayName(user, currentViewer(), nickNameInConv(conversation, user.userId)) + unitMixin.unitName(user);
}

async function bodyOf(message: PageMessage, conversation: Conversation, sender: string): Promise<string> {
  const isAmongPeople = isGroupConversation(conversation) || isSingleConversation(conversation);
  if (isEnterNeedReadMode(message) && isAmongPeople) return t("[回执消息]{a}发来一条回执消息", { a: sender });
  if (!(await getItem("isShowMsgSummary"))) return t("你收到了一条消息");
  const { text = "" } = await getMessageAbstract(message, currentViewer(), { conversation, isNotification: true });
  return isGroupConversation(conversation) ? sender + text : text;
}
