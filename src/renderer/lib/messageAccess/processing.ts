/*
 * Turns message records into the copies that lists display, adding sender, sizes, state flags,
 * error text and readable content. processMessages looks up conversations, loads people where the
 * list may wait for them, and then prepares the records side by side. Each record passes through
 * processMessage, which ends in textsOf for its wording. The records themselves are left
 * unchanged. Conversations and people come from caches shared with the rest of the window, so the
 * same record can give other names later.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageForwardedMessage, PageMessage, RichTextItem, SearchTags } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { ContentType, MessageSource } from "../../../common/codes/message.ts";
import { readablizeBytes } from "../../../common/fileSize.ts";
import type { Viewer } from "../conversation/userNames.ts";
import { nickNameInConv } from "../conversation/userNames.ts";
import { conversation_cache } from "../conversationCache.ts";
import { crosssNetworkManager } from "../crossNetwork.ts";
import { isLearnMore } from "../message/events.ts";
import { getErrMsgByErrCode, getFileExtFromFilePath } from "../message/fileTexts.ts";
import { isFileMsg, isImageMsg, isStickerMsg } from "../message/kinds.ts";
import { getMsgUniqid } from "../message/records.ts";
import { generateRevokeContent } from "../message/revokeText.ts";
import { EVERYBODY, postProcessRichMessage, type Rendered } from "../message/richText.ts";
import {
  isEnterNeedReadMode,
  isMsgConfirmed,
  isReadModeMessage,
  isReceipt,
  isRevoke,
  isSendFail,
} from "../message/state.ts";
import { setHistorySendMsgTime } from "../times.ts";
import { t } from "../translator.ts";
import { type UsersById, userPool } from "../userPool.ts";
import { calculateMsgItemSize, knownPicture } from "./pictures.ts";

export interface ShownIn {
  source?: MessageSource;
  /** Searched words to highlight. */
  tag?: SearchTags;
}

/**
 * Copies of the messages with the fields that lists show. For the open conversation nothing is waited for, and missing
 * names follow later. Other lists get the messages with all people.
 */
export async function processMessages(
  records: readonly PageMessage[],
  viewer: Viewer,
  { source = MessageSource.main, tag }: ShownIn = {},
): Promise<PageMessage[]> {
  const conversations = new Map<string, ConversationRecord | undefined>();
  for (const { conversationId: id } of records) {
    // A conversation that is not in the cache is stored as undefined, and asking with has keeps it
    // from being looked up again for the next message.
    if (!conversations.has(id)) conversations.set(id, conversation_cache.peekConv(id));
  }
  // The result can be shorter than the input, so positions in the two must not be matched.
  const shown = records.filter((record) => !isLearnMore(record) || record.controlContent);
  const isForwarded = source === MessageSource.forward;
  // For the main list this stays empty, which skips the request for people below and leaves
  // sendUser unset.
  const people =
    source === MessageSource.main ? [] : shown.flatMap((one) => [...sendersOf(one, viewer), ...unknownPeopleIn(one)]);
  const users: UsersById =
    people.length > 0 ? await userPool.getsByUserIdArr(people, { isSaasUsers: isForwarded }) : {};

  async function makeReady(record: PageMessage): Promise<PageMessage> {
    const message = await processMessage(record, conversations.get(record.conversationId), viewer);
    // This uses the processed message, because its sender may have been filled in. Ids without a
    // loaded record drop out, so the best id that has one wins.
    const [sendUser] = sendersOf(message, viewer).flatMap((id) => users[id] ?? []);
    return {
      ...message,
      ...(sendUser && { sendUser }),
      ...(sendUser && isForwarded && companyOf(message, sendUser)),
      ...(tag && { searchTags: tag }),
      ...(source === MessageSource.shareHistoryMsg && { isChecked: false }),
    };
  }

  /** One message that fails must not affect the others. */
  function makeUnreadable(record: PageMessage, fault: unknown): Promise<PageMessage> {
    // Without richMessage the second pass skips the step that reads the content. A failure in this
    // second pass is not caught and would reject the whole list.
    reportError(fault);
    return makeReady({ ...record, contentType: ContentType.UNREADABLE, richMessage: undefined });
  }

  // The catch sits on each record, inside Promise.all, so one fault does not discard the rest. The
  // order of the records is kept.
  return Promise.all(shown.map((record) => makeReady(record).catch((fault) => makeUnreadable(record, fault))));
}

/**
 * The sender's possible ids, the best first. In a forwarded record, people of other companies have an id of the cloud
 * service.
 */
function sendersOf({ sender, uin, saasUin, corpanyId }: PageForwardedMessage, { user }: Viewer): UserId[] {
  // With uin "5", saasUin "77" and sender "2", a colleague gives 5, 77, 2 and someone from another
  // company 77, 5, 2. Empty ids and "0" are then removed, so the result can be empty.
  const ids = corpanyId === user.corpanyId ? [uin, saasUin, sender] : [saasUin, uin, sender];
  return ids.filter((id): id is UserId => !isNobody(id));
}

function companyOf(message: PageMessage, { corpanyId, corpany }: UserRecord): Partial<PageMessage> {
  if (!corpanyId) return {};
  // What the message already says about the company goes before the person's record. The name
  // falls back to the short name, then to an empty string.
  const company = message.corpany ?? corpany;
  return { corpanyId, corpany: company, corpanyName: message.corpanyName || company?.corpShortName || "" };
}

async function processMessage(
  record: PageMessage,
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
): Promise<PageMessage> {
  const { userId } = viewer.user;
  // A message that could not be sent may lack its sender.
  const sender = sendersOf(record, viewer).length === 0 && userId ? userId : record.sender;
  // The record is spread first so that the derived fields replace its own. The conditional parts
  // add nothing when their condition fails, which leaves the record's values in place.
  const message: PageMessage = {
    ...record,
    sender,
    isSelf: sender === userId,
    uniqid: getMsgUniqid(record),
    isReadMode: isReadModeMessage(record),
    isEnterNeedReadMode: isEnterNeedReadMode(record),
    isReceipt: isReceipt(record),
    hasConfirm: isMsgConfirmed(record),
    sendTimeStr: setHistorySendMsgTime(record.sendTime),
    isNetworkLimited: crosssNetworkManager.markOf(record),
    ...calculateMsgItemSize(record),
    ...((isImageMsg(record) || isStickerMsg(record)) && !isRevoke(record) && knownPicture(record)),
    // The message is sent again, so earlier findings of the safety check do not count any more.
    ...(record.sendStatus && {
      checkFileResultType: record.checkFileResultType ?? 0,
      checkFileResultInfo: record.checkFileResultInfo ?? "",
      checkFileResultDetail: record.checkFileResultDetail ?? null,
    }),
    ...(isFileMsg(record) && {
      fileExt: getFileExtFromFilePath(record.name ?? ""),
      fileSizeStr: readablizeBytes(record.size ?? 0),
    }),
  };
  // A message that did not fail gets an empty string, which also clears an error text left in the
  // record.
  message.msgErrorStr = isSendFail(message) ? failureText(message) : "";
  return { ...message, ...(await textsOf(message, conversation, viewer)) };
}

const isNobody = (sender: string | undefined): boolean => !sender || String(sender) === "0";

function failureText(message: PageMessage): string {
  // A fileState of 0 or none lets msgErrorCode decide. If neither gives a text, only files get a
  // general one.
  const text = getErrMsgByErrCode(message.fileState || message.msgErrorCode);
  return text || (isFileMsg(message) ? t("上传失败") : "");
}

export async function textsOf(
  message: PageMessage,
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
): Promise<Rendered> {
  // This must come before the content is looked at, since a recalled message may still carry its
  // richMessage and would otherwise show it.
  if (isRevoke(message)) {
    const sendUser = userPool.getCachedByUserId(message.sender);
    return { msgStr: generateRevokeContent({ ...message, sendUser }, viewer), originalStr: "", mentions: [] };
  }
  if (!message.richMessage) return { msgStr: "", originalStr: "", mentions: [] };
  // Mentions of unknown people become plain text before the rendering, so a missing record does
  // not hold up the message. They therefore no longer reach the renderer as mentions.
  const richMessage = message.richMessage.map((item) => withoutUnknownPerson(item, conversation));
  return postProcessRichMessage({ ...message, richMessage }, conversation, viewer);
}

/** Mentioned people whose records this window does not have. */
export function unknownPeopleIn({ richMessage = [] }: PageMessage): UserId[] {
  // An empty array makes flatMap drop the items that are not such mentions.
  return richMessage.flatMap((item) => (isUnknownPerson(item) ? item.atUserId : []));
}

type Mention = { atUserId: UserId; atUserName?: string };

function isUnknownPerson(item: RichTextItem): item is Mention {
  // The id for everybody belongs to no person, so it must not be looked up or replaced.
  return "atUserId" in item && item.atUserId !== EVERYBODY && !userPool.getCachedByUserId(item.atUserId as UserId);
}

function withoutUnknownPerson(item: RichTextItem, conversation: ConversationRecord | undefined): RichTextItem {
  if (!isUnknownPerson(item)) return item;
  // The nickname in the conversation goes first, then the name sent with the mention. With
  // neither, "@ " remains.
  return { text: `@${nickNameInConv(conversation, item.atUserId) || item.atUserName || ""} ` };
}

/** Pushes about one message can come in the wrong order: a sent or recalled message never changes back. */
export function isOutdated(news: PageMessage, known: PageMessage): boolean {
  // News without any sendStatus also counts as older than a message known as sent.
  const wasSent = known.sendStatus === "sendOk" && news.sendStatus !== "sendOk";
  return wasSent || (isRevoke(known) && !isRevoke(news));
}
