import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { MessageAbstract, PageMessage } from "../../../bridge/pageMessage.ts";
import { bigIntMoreThanOther } from "../../../common/bigIntTool.ts";
import { APP_FOLDER, EXTERNAL_FOLDER } from "../../../common/conversationKind.ts";
import { conversation_cache } from "../conversationCache.ts";
import { getIsControlMsg } from "../message/events.ts";
import { messageSort } from "../message/order.ts";
import { isRevoke, isSendFail } from "../message/state.ts";
import { RecentMap } from "../recentMap.ts";
import type { UsersById } from "../userPool.ts";
import { getMessageAbstract } from "./abstracts.ts";
import { isExternalConv, isHiddenAppConversation, isOutterConv } from "./rules.ts";
import type { Viewer } from "./userNames.ts";

export type LastMessage = PageMessage & { lastMessageText: MessageAbstract };
export type LastMessageEvent = "" | "sending" | "sendEnd" | "sendFailed" | "receiveEnd" | "didRevoked";

const BRING_A_MESSAGE: LastMessageEvent[] = ["receiveEnd", "sendEnd", "sendFailed"];
const MOST_CONVERSATIONS = 5000;
const newCache = () => new RecentMap<ConversationId, LastMessage>(MOST_CONVERSATIONS);

/** Replaced when it is emptied, so that answers to earlier questions end up in the old one. */
let cache = newCache();

/** The last message of each chat with its text, so that rows are drawn without asking the engine. */
export const lastMessageCache = {
  get: (id: ConversationId): LastMessage | undefined => cache.get(id),
  deleteWithConvId: (id: ConversationId): void => void cache.delete(id),
  reset(): void {
    cache = newCache();
  },
  forget,
  getLastMessageFromCache,
  updateLastMessageSendStatusFromCache,
  getNewestLastMsgFromMessages,
};

/** Answers the conversations whose entries were removed. Their rows have to read them again. */
function forget(isOutdated: (message: LastMessage, shownIn: ConversationId) => boolean): ConversationId[] {
  const ids = [...cache].filter(([id, message]) => isOutdated(message, id)).map(([id]) => id);
  for (const id of ids) cache.delete(id);
  return ids;
}

/** Answers nothing when the conversation has no message. */
async function getLastMessageFromCache(
  { conversation, users = {} }: { conversation: ConversationRecord; users?: UsersById },
  viewer: Viewer,
): Promise<LastMessage | undefined> {
  const { conversationId, lastMessageId } = conversation;
  if (!conversationId || !lastMessageId || lastMessageId === "0") return undefined;
  const entries = cache;
  const known = entries.get(conversationId);
  if (known && (known.messageId === lastMessageId || isFailedSince(known, conversation))) return known;

  const message = await readWithOthers(lastMessageId);
  if (!message) return undefined;
  const entry = await makeEntry({ ...message, sendUser: users[message.sender] }, conversation, viewer);
  // A push may have come before the answer.
  const pushed = entries.get(conversationId);
  if (pushed && pushed !== known && !isNews(entry, pushed)) return pushed;
  entries.set(conversationId, entry);
  return entry;
}

let question: { ids: Set<MessageId>; answer: Promise<PageMessage[]> } | undefined;

/** Rows that are drawn at the same time ask the engine together. */
async function readWithOthers(id: MessageId): Promise<PageMessage | undefined> {
  question ??= { ids: new Set(), answer: Promise.resolve().then(ask) };
  question.ids.add(id);
  return (await question.answer).find(({ messageId }) => messageId === id);
}

async function ask(): Promise<PageMessage[]> {
  const messageIds = [...question!.ids];
  question = undefined;
  const { code, data } = await request("message/getMessages", { messageIds, isBrief: true });
  return code === 0 ? data.messages : [];
}

/**
 * A message that could not be sent stays in the row until a newer one comes. A folder shows messages of others instead.
 */
function isFailedSince(known: PageMessage, conversation: ConversationRecord): boolean {
  const isOlder = bigIntMoreThanOther(known.messageId, conversation.lastMessageId) === -1;
  return isSendFail(known) && !isOlder && !isOutterConv(conversation);
}

/** Applies pushed messages. Answers the conversations and folders whose rows change. */
async function updateLastMessageSendStatusFromCache(
  messages: PageMessage[],
  viewer: Viewer,
  event: LastMessageEvent = "",
): Promise<Map<ConversationId, LastMessage>> {
  const entries = cache;
  const changed = new Map<ConversationId, LastMessage>();
  for (const message of getNewestLastMsgFromMessages(messages)) {
    for (const place of placesOf(message)) {
      const entry = await makeEntry(message, place, viewer);
      const known = entries.get(place.conversationId);
      // The row may be waiting for an older answer about the same message.
      const isFirst = BRING_A_MESSAGE.includes(event) || message.messageId === place.lastMessageId;
      if (known ? !isNews(entry, known) : !isFirst) continue;
      entries.set(place.conversationId, entry);
      changed.set(place.conversationId, entry);
    }
  }
  return changed;
}

/** The message's conversation, and the folder that contains it. */
function placesOf({ conversationId }: PageMessage): ConversationRecord[] {
  const conversation = conversation_cache.peekConv(conversationId);
  if (!conversation) return [];
  const folderId = isExternalConv(conversation)
    ? EXTERNAL_FOLDER
    : isHiddenAppConversation(conversation)
      ? APP_FOLDER
      : undefined;
  const folder = folderId && conversation_cache.peekConv(folderId);
  return folder ? [conversation, folder] : [conversation];
}

/** Pushes about one message can come in the wrong order: a sent or recalled message never changes back. */
function isNews(message: PageMessage, known: PageMessage): boolean {
  if (message.messageId !== known.messageId) return messageSort(known, message) < 0;
  const wasSent = known.sendStatus === "sendOk" && message.sendStatus === "sending";
  return !wasSent && (isRevoke(message) || !isRevoke(known));
}

/**
 * The entry becomes a part of the conversation's record, which is copied often, so the contents of forwarded records
 * are left out.
 */
async function makeEntry(message: PageMessage, conversation: ConversationRecord, viewer: Viewer): Promise<LastMessage> {
  const { forwardMessage } = message;
  return {
    ...message,
    ...(forwardMessage && { forwardMessage: { ...forwardMessage, messages: [] } }),
    isSelf: message.sender === viewer.user.userId,
    sendStatus: getIsControlMsg(message.contentType) ? "" : message.sendStatus,
    lastMessageText: await getMessageAbstract(message, viewer, { conversation }),
  };
}

/** The newest message of each conversation. */
function getNewestLastMsgFromMessages(messages: PageMessage[]): PageMessage[] {
  const newest = new Map<ConversationId, PageMessage>();
  for (const message of messages) {
    const known = newest.get(message.conversationId);
    if (!known || messageSort(known, message) <= 0) newest.set(message.conversationId, message);
  }
  return [...newest.values()];
}
