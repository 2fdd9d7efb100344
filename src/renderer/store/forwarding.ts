import type { OutgoingContent, OutgoingFile, OutgoingLink } from "../../bridge/commands/message.ts";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { DialogOptions } from "../../bridge/dialog.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../bridge/native.ts";
import { ipcInvoke, ipcInvokeWindowIsDestroyed, ipcSendMsgByWinId } from "../../bridge/pageHelpers.ts";
import type { FavoriteMessage, PageMessage } from "../../bridge/pageMessage.ts";
import type { ChatTarget, ForwardingToChats } from "../../bridge/relayedMessages.ts";
import { DISK_FULL, FAILED, UNREACHABLE } from "../../common/codes/serverError.ts";
import { isValidHttpUrl } from "../../common/urlHelper.ts";
import { agrees, ask, toast } from "../lib/appHelper.ts";
import { askInWindow } from "../lib/askingWindows.ts";
import { getConvDisplayName, getConvName } from "../lib/conversation/conversationNames.ts";
import { isAppConversation, isExternalConv } from "../lib/conversation/rules.ts";
import { conversation_cache } from "../lib/conversationCache.ts";
import { isFileExist } from "../lib/files.ts";
import { finish, hasTurnedAway, tellEnd } from "../lib/finishing.ts";
import { keptTexts } from "../lib/keptTexts.ts";
import { canForwardMsg, checkMsgCanForward } from "../lib/message/forwarding.ts";
import {
  isArticleMsg,
  isCaboraFileMsg,
  isEmergencyMsg,
  isLinkMsg,
  isNotaroMsg,
  isP2pFile,
} from "../lib/message/kinds.ts";
import { linkBehind } from "../lib/message/linkBehind.ts";
import { withoutRecalled } from "../lib/messageAccess/recalled.ts";
import { withWholeRecords } from "../lib/messageAccess/wholeRecords.ts";
import { reasonOf } from "../lib/reasonOf.ts";
import { requestInTime } from "../lib/requestInTime.ts";
import { t } from "../lib/translator.ts";
import { leadToField } from "../lib/typingAhead.ts";
import { chooseChats } from "./chatChoice.ts";
import { recordOfChat } from "./chatRecords.ts";
import { useMessage } from "./modules/Message.ts";
import { useUser } from "./modules/User.ts";
import { currentViewer } from "./viewer.ts";

type How = "oneByOne" | "asOne";

/** Sends one message to a chat. The engine recognises the message by `clientId`. */
type SendToChat = (chat: ConversationRecord, clientId: string) => Promise<NativeResult>;

interface Failure {
  chat: ConversationRecord;
  reason: string;
  /** A rule forbids it: trying again is of no use. */
  isFinal?: boolean;
}

/**
 * Has somebody choose chats, and passes the messages on in this order. True when there is nothing left to do with
 * them, so that a selection may end: everything has arrived, or none of it can be passed on.
 */
export async function forwardMessages(
  messages: readonly PageMessage[],
  how: How,
  origin: Origin = {},
): Promise<boolean> {
  if (messages.length === 0) return false;
  if (!(await leadToField(() => areAllHere(messages)))) {
    toast(t("未下载的文件无法转发"));
    return false;
  }
  const isCombined = how === "asOne";
  const isLeftOut = (message: PageMessage) =>
    !canForwardMsg(message, () => true) || (!isCombined && !message.isForwardableMessage);
  const joining = messages.filter((message) => !isLeftOut(message) && (!isCombined || mayJoinRecord(message)));
  const message = isCombined
    ? t("选择的消息中，语音/红包类或其他特殊消息不能合并")
    : t("选择的消息中，语音/红包类或其他特殊消息不支持转发");
  const goesOn = !(joining.length === 0 || messages.some(isLeftOut)) || (await agrees({ message }));
  if (joining.length === 0) return true;
  if (!goesOn) return false;

  const isOfDrive = messages.length === 1 && (isNotaroMsg(messages[0]) || isCaboraFileMsg(messages[0]));
  const chats = await chooseChats({
    messages: await allOf(joining),
    option: { filterDismissedGroup: true, ...(isOfDrive && { pickerType: "notaroType" }) },
  });
  const sends = isCombined ? [recordOf(joining)] : joining.map((message) => sendingMessage(message, origin));
  return deliver(chats, sends, { messages: joining, how });
}

/** Sends earlier messages to new members as one record. Answers whether it was sent. */
export async function shareHistory(messages: readonly PageMessage[], target: ConversationRecord): Promise<boolean> {
  const joining = messages.filter((message) => mayJoinRecord(message) && canForwardMsg(message, () => true));
  const isWhole = joining.length === messages.length;
  if (!isWhole && !(await agrees({ message: t("选择的消息中，语音/红包类或其他特殊消息不能合并") }))) return false;
  return (
    joining.length === 0 ||
    deliver([target], [recordOf(joining, { isShareHistory: true })], { messages: joining, how: "asHistory" })
  );
}

/** Forwards a picture that may come out of a record, and then has no message of its own. */
export async function forwardPicture(message: PageMessage, path: string): Promise<boolean> {
  const { width = 0, height = 0 } = message;
  const [file] = await ipcInvoke("look_at_files", [path]);
  const messages = [{ ...message, size: file?.size ?? message.size }];
  const chats = await chooseChats({ messages, option: { filterDismissedGroup: true } });
  return deliver(chats, [sending({ image: { path, width, height } })]);
}

/** Forwards a file that the organisation has, and that belongs to no message. */
export async function forwardFile(file: OutgoingFile): Promise<boolean> {
  return deliver(await chooseChats({ option: { filterDismissedGroup: true } }), [sending({ file })]);
}

export const sendLink = async (
  targets: readonly ChatTarget[],
  link: OutgoingLink,
  asker?: WindowId,
): Promise<boolean> => deliver(await chatsOf(targets), [sendingLink(link)], { asker });

/** Forwards to chats that were chosen in another window. As long as that window is open, it shows the result. */
export async function forwardTo(
  { items, forwardMessage, ...given }: ForwardingToChats,
  asker?: WindowId,
): Promise<boolean> {
  const message = forwardMessage as PageMessage;
  return deliver(await chatsOf(items), [sendingMessage(message, given)], { messages: [message], asker });
}

/**
 * Sends the packed logs. The open chat gets them first; the others follow in reverse, so that the one chosen first ends
 * up on top of the list.
 */
export async function sendLogs(targets: readonly ChatTarget[], path: string, asker?: WindowId): Promise<boolean> {
  const [found] = await ipcInvoke("look_at_files", [path]);
  const name = path.slice(path.lastIndexOf("/") + 1);
  const file = { path, name, size: found?.size ?? 0, isNeedUploadProgress: true };
  const chats = await chatsOf(targets);
  // Without a connection, a chat that is not in the list is not found.
  if (chats.length < targets.length) {
    await tell(t("发送失败，请重试"), asker);
    return false;
  }
  const open = useMessage().currentConversationId;
  if (!open && chats[0]) await useMessage().setCurrConversation(chats[0].conversationId);
  const isOpen = ({ conversationId }: ConversationRecord) => conversationId === open;
  const inOrder = [...chats.filter(isOpen), ...chats.filter((chat) => !isOpen(chat)).reverse()];
  return deliver(inOrder, [sending({ file })], { asker, success: t("已发送") });
}

/** The conversations of these targets. For a person without a chat one is created. */
async function chatsOf(targets: readonly ChatTarget[]): Promise<ConversationRecord[]> {
  const me = useUser().currUserInfo.userId!;
  const chats: ConversationRecord[] = [];
  for (const target of targets) {
    const chat =
      "userId" in target
        ? await useMessage().createConversation({ userIds: [target.userId, me], isSetCurrent: false, jumpTo: false })
        : await recordOfChat(target.conversationId);
    if (chat) chats.push(chat);
  }
  return chats;
}

const deliver = (...delivery: Parameters<typeof deliverAll>): Promise<boolean> => finish(() => deliverAll(...delivery));

interface Delivery {
  /** What is forwarded, if it belongs to messages. */
  messages?: readonly PageMessage[];
  how?: How | "asHistory";
  /** The window that shows the result. */
  asker?: WindowId;
  /** What the person is told when all chats have got everything. */
  success?: string;
}

/**
 * Delivers to one chat after the other. Chats that did not get everything are named; trying again sends nothing twice.
 */
async function deliverAll(
  chats: readonly ConversationRecord[],
  sends: readonly SendToChat[],
  { messages = [], how = "oneByOne", asker, success = t("已转发") }: Delivery = {},
): Promise<boolean> {
  if (chats.length === 0) return false;
  const delivery = await beginDelivery(messages, how);
  const whole = chats.some(isExternalConv) ? await allOf(messages) : messages;
  let waiting = chats;
  while (true) {
    const failures: Failure[] = [];
    for (const chat of waiting) {
      const failure = objectionTo(chat, whole) ?? (await deliverTo(chat, sends, delivery));
      if (failure) failures.push(failure);
    }
    if (waiting.length > failures.length) useMessage().setScrollToBottomAuto(true);
    if (failures.length === 0) {
      endDelivery();
      await tell(success, asker);
      return true;
    }
    if (!(await wantsToTryAgain(failures, asker))) {
      endDelivery();
      return false;
    }
    waiting = failures.filter(({ isFinal }) => !isFinal).map(({ chat }) => chat);
  }
}

/** Shows a line in the window from which somebody has begun something, or here when it has closed. */
export async function tell(words: string, asker?: WindowId): Promise<void> {
  if (!asker || (await ipcInvokeWindowIsDestroyed(asker))) tellEnd(words);
  else ipcSendMsgByWinId(asker, "showToast", words);
}

/**
 * The messages with the whole content of large records: something that may not go outside can stand anywhere in them.
 */
const allOf = (messages: readonly PageMessage[]): Promise<PageMessage[]> =>
  Promise.all(messages.map(async (message) => (await withWholeRecords(message)) ?? message));

const CUT_OFF = "forwardingCutOff";
const REMEMBERED_MS = 60 * 60 * 1000;

/**
 * An id for everything that is forwarded together. Whoever forwards the same messages again after the client was killed
 * gets the same id, so chats that already have them do not get them twice.
 */
async function beginDelivery(messages: readonly PageMessage[], how: string): Promise<string> {
  const what = [useUser().currUserInfo.userId, how, ...messages.map(({ messageId }) => messageId)].join();
  const last: { what: string; delivery: string; time: number } = JSON.parse(keptTexts.get(CUT_OFF) ?? "{}");
  const isSame = messages.length > 0 && last.what === what && Date.now() - last.time < REMEMBERED_MS;
  const delivery = isSame ? last.delivery : crypto.randomUUID();
  await keptTexts.set(CUT_OFF, JSON.stringify({ what, delivery, time: Date.now() }));
  return delivery;
}

const endDelivery = () => void keptTexts.set(CUT_OFF, undefined);

function objectionTo(chat: ConversationRecord, messages: readonly PageMessage[]): Failure | undefined {
  if (!isExternalConv(chat)) return undefined;
  for (const message of messages) {
    const reason = checkMsgCanForward(message);
    if (reason) return { chat, reason, isFinal: true };
  }
  return undefined;
}

/**
 * A message that may still be sent later holds up those after it, so that the order is kept. One that a rule forbids
 * does not, unless the chat takes no messages at all.
 */
async function deliverTo(
  chat: ConversationRecord,
  sends: readonly SendToChat[],
  delivery: string,
): Promise<Failure | undefined> {
  const reasons = new Set<string>();
  let arrived = 0;
  let isFinal = true;
  for (const [at, send] of sends.entries()) {
    const answer = await send(chat, `${delivery}/${chat.conversationId}/${at}`);
    const { code, message } = answer;
    if (code === 0) {
      arrived++;
      continue;
    }
    reasons.add(reasonOf(answer, t("发送失败")));
    // Whatever is refused by a rule is refused with a reason.
    isFinal = Boolean(message) && code !== UNREACHABLE && code !== DISK_FULL;
    if (!isFinal || !(await takesMessages(chat))) break;
  }
  if (reasons.size === 0) return undefined;
  const why = [...reasons].join("\n");
  const missed = { a: sends.length, b: sends.length - arrived, c: why };
  return { chat, reason: arrived > 0 ? t("{a}条中有{b}条未收到：{c}", missed) : why, isFinal };
}

const takesMessages = async ({ conversationId }: ConversationRecord): Promise<boolean> =>
  (await requestInTime("message/checkCanSendMessage", { conversationId })).code === 0;

/** What the person is told about chats that did not get everything. */
export async function wordsForMissed(
  missed: readonly { chat?: ConversationRecord; reason: string }[],
): Promise<string> {
  const lines = missed.map(async ({ chat, reason }) => `${await getConvDisplayName(chat, currentViewer())}: ${reason}`);
  return [t("以下聊天未收到转发的消息"), ...(await Promise.all(lines))].join("\n");
}

async function wantsToTryAgain(failures: readonly Failure[], asker?: WindowId): Promise<boolean> {
  const message = await wordsForMissed(failures);
  const isFinal = failures.every((failure) => failure.isFinal);
  const buttons = isFinal ? [t("我知道了")] : [t("取消"), t("重试")];
  const options: DialogOptions = { type: "info", title: t("提示"), message, buttons };
  // By now the person may be writing in another window.
  const late = { ...options, isExpected: false };
  const answer =
    (asker ? await askInWindow(asker, "showDialog", late) : undefined) ?? (await ask(hasTurnedAway() ? late : options));
  return !isFinal && answer !== undefined && "index" in answer && answer.index === 1;
}

const mayJoinRecord = ({ isForwardableMessage, isCombinedableMessage }: PageMessage) =>
  isForwardableMessage && isCombinedableMessage;

async function areAllHere(messages: readonly PageMessage[]): Promise<boolean> {
  const files = messages.filter(isP2pFile).map(({ fileLocalPath = "" }) => isFileExist(fileLocalPath));
  return (await Promise.all(files)).every(Boolean);
}

type Origin = Omit<ForwardingToChats, "items" | "forwardMessage">;

function sendingMessage(message: PageMessage & Partial<FavoriteMessage>, origin: Origin = {}): SendToChat {
  const { isForwardChatPermission = false, emptyForwardSourceConversationId: isUnnamed } = origin;
  const { messageId, collectionId } = message;
  const source = !isUnnamed &&
    !collectionId && { sourceConversationId: origin.sourceConversationId ?? message.conversationId };
  const names = { senderName: nameOf(message), sourceConversationName: nameOfSource(message) };
  const link = linkOf(message);
  const passOn: SendToChat = ({ conversationId: targetConversationId }, clientId) =>
    useMessage().forwardMessage({
      targetConversationId,
      messageId,
      collectionId,
      clientId,
      isForwardChatPermission,
      ...source,
      ...(!isForwardChatPermission && names),
    });
  if (!link) return passOn;
  const sendLink = sendingLink(link, { namesSite: isArticleMsg(message) });
  // A link is sent as it is, unless people outside need another address for it.
  return async (chat, clientId) => {
    if (isLinkMsg(message) && !isExternalConv(chat)) return passOn(chat, clientId);
    if (await withoutRecalled(message)) return sendLink(chat, clientId);
    return { code: FAILED, data: {}, message: t("此消息已被撤回") };
  };
}

function recordOf(messages: readonly PageMessage[], { isShareHistory = false } = {}): SendToChat {
  const [first] = messages;
  const messageSenderNameDictionary = messages.map((message) => ({
    messageId: message.messageId,
    senderName: nameOf(message),
  }));
  return ({ conversationId: targetConversationId }, clientId) =>
    useMessage().forwardMessage({
      targetConversationId,
      clientId,
      messageSenderNameDictionary,
      isCombinedAsSingleMessage: true,
      isShareHistory,
      sourceConversationId: first?.conversationId,
      sourceConversationName: first && nameOfSource(first),
    });
}

const sending =
  (content: OutgoingContent): SendToChat =>
  ({ conversationId }, clientId) =>
    requestInTime("message/sendMessage", { conversationId, clientId, ...content });

/** With `namesSite` a link without a description shows the name of its site. */
function sendingLink(link: OutgoingLink, { namesSite = false } = {}): SendToChat {
  return async (chat, clientId) => {
    const url = isExternalConv(chat) && link.url ? await addressOutside(link.url) : link.url;
    const description = link.description || (namesSite && isValidHttpUrl(url) ? new URL(url).origin : "");
    return sending({ link: { ...link, url, description } })(chat, clientId);
  };
}

/** The organisation's inner addresses do not work outside, so they are replaced. */
async function addressOutside(url: string): Promise<string> {
  return (await request("utils/replaceAdminIpOrDomainForExternal", { url })).url || url;
}

/** Notices and articles can only be sent by their application. Others send a link to them. */
function linkOf(message: PageMessage): OutgoingLink | undefined {
  if (isArticleMsg(message) || isEmergencyMsg(message)) return linkBehind(message);
  if (!isLinkMsg(message)) return undefined;
  const { title = "", description = "", previewImageUrl: imageUrl = "", url = "" } = message;
  return { title, description, imageUrl, url };
}

/** One application can write under many names. */
function nameOf(message: PageMessage): string {
  const source = conversation_cache.peekConv(message.conversationId);
  if (isAppConversation(source) && !message.isSelf) return nameOfSource(message);
  return message.sendUser?.name || message.senderName;
}

function nameOfSource({ conversationId }: PageMessage): string {
  const source = conversation_cache.getConv(conversationId);
  return source ? source.name || getConvName(source) : "";
}
