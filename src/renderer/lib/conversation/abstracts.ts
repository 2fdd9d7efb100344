/*
 * Sums up a message in one line for conversation rows, search hits and notifications. What stands
 * before the text, a conversation's name or a sender, is worked out first and returned in fields
 * of its own, so that the view can draw it. Text messages are then put together item by item,
 * while other kinds take the first rule in a table that holds, which makes the order of that table
 * matter. Some group events are not put into words here: their fields are handed on for the view
 * to make the sentence.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { GroupEvent, MessageAbstract, PageMessage, RichTextItem } from "../../../bridge/pageMessage.ts";
import { PVMergeSingleRecordType, VoipRoomType } from "../../../common/codes/call.ts";
import { conversation_cache } from "../conversationCache.ts";
import { removeHTML } from "../markup.ts";
import { withShownFaces } from "../message/emotionData.ts";
import { replaceEmoji } from "../message/emotions.ts";
import { getIsControlMsg, shouldRenderWithUserCorpMessage } from "../message/events.ts";
import * as is from "../message/kinds.ts";
import { meetingLine } from "../message/meetingNews.ts";
import { getAtagContent } from "../message/plainText.ts";
import { generateRevokeContent } from "../message/revokeText.ts";
import { EVERYBODY, nameMentions, plainText } from "../message/richText.ts";
import { isGroupNotice, isRevoke } from "../message/state.ts";
import { t } from "../translator.ts";
import { getConvName } from "./conversationNames.ts";
import {
  isAppConversation,
  isAppFolderConv,
  isGroupConversation,
  isOutterConv,
  isSingleConversation,
} from "./rules.ts";
import { fomateName, type Viewer } from "./userNames.ts";

/**
 * Where the line will stand. If it is empty, the message is summed up as in its own conversation:
 * a group names the sender unless that is the viewer.
 */
interface Place {
  /** The conversation or folder in which the line is shown. */
  conversation?: ConversationRecord;
  /**
   * Lets a mention of the viewer or of everybody take the place of the text, and drops the mark
   * for unheard voice messages.
   */
  isNotification?: boolean;
  /** The view shows a sign of its own between name and text. */
  isSearchHit?: boolean;
}

/**
 * May answer undefined when the message lacks the field. That becomes an empty text, unlike a
 * message for which no rule holds, which is called unsupported.
 */
type Describe = (message: PageMessage, viewer: Viewer) => string | undefined;

/** The first rule that holds gives the text. */
const DESCRIPTIONS: [rule: is.MessageRule, describe: Describe][] = [
  [is.isConfirmMessageSenderControlMsg, ({ confirmTips }) => confirmTips && t("{a}回执消息", { a: confirmTips })],
  [is.isRedPacket, ({ controlContent }) => controlContent || t("[红包]")],
  [(message) => getIsControlMsg(message?.contentType), eventText],
  [isRevoke, (message, viewer) => generateRevokeContent(message, viewer, true)],
  [is.isUnreadableMsg, () => t("[此消息无法显示]")],
  [is.isCommunicationMsg, callText],
  [is.isVideoMsg, () => t("[视频]")],
  [is.isLocationMsg, () => t("[位置]")],
  [is.isVoiceMsg, () => t("[语音]")],
  [is.isStickerMsg, ({ emotionDescription }) => (emotionDescription ? `[${emotionDescription}]` : t("[自定义表情]"))],
  [is.isFileMsg, ({ name = "" }) => `[${name}]`],
  [is.isImageMsg, () => t("[图片]")],
  [is.isPersonalCardMsg, ({ name }) => t("[个人名片]{a}", { a: name })],
  [is.isForwardMsg, ({ forwardMessage }) => (forwardMessage?.isShareHistory ? t("[历史消息]") : t("[聊天记录]"))],
  [(message) => is.isAdminMsg(message) || is.isAppTextCardMsg(message), ({ title }) => title],
  [is.isBRIXTeamMsg, ({ content }) => content && removeHTML(content)],
  [is.isArticleMsg, ({ articles }) => articles?.[0]?.title ?? t("图文消息")],
  [is.isEmergencyMsg, ({ mainTitle }) => mainTitle],
  [is.isLinkMsg, ({ title }) => t("[链接]{a}", { a: title })],
  [is.isMinProgrameShareMsg, () => t("[小程序]")],
  [is.isChatApplyMsg, ({ applyTitle }) => applyTitle],
  [is.isCloudServiceAuthMsg, ({ tipsTitle }) => tipsTitle],
  [is.isMeetingMsg, (message, { user }) => meetingLine(message, user.userId)],
  [is.isMeetingInviteMsg, ({ msg }) => msg],
  [is.isCaboraFileMsg, ({ name = "" }) => `[${name}]`],
  [is.isNotaroMsg, ({ notaro, title = "" }) => (notaro?.documentType === 0 ? t("[文档]") : t("[表格]")) + title],
  [is.isCaboraNotificationMsg, ({ cabora, row1 }) => cabora?.row1 ?? row1],
  [is.isDocAssistantAtCardMsg, ({ userName, title }) => t("{a}{b}", { a: userName, b: title })],
  [is.isDocPermissionReplyCardMsg, ({ row1 }) => row1],
  [is.isDocPermissionApplyCardMsg, ({ title, description }) => t("{a}{b}", { a: title, b: description })],
];

/** Calls have their text in another field. */
function eventText({ controlContent, word }: PageMessage): string | undefined {
  // An empty controlContent also gives way to word, which ?? would not do.
  return controlContent || word;
}

/** "Cancelled" or "no answer" alone would not say that somebody has called. */
function callText(message: PageMessage): string | undefined {
  const text = eventText(message);
  const { recordType, inviteType } = message;
  // A missing or zero recordType is treated like a finished call, whose text "通话时长 00:03" speaks
  // for itself. With recordType 1 and inviteType 2, "对方已取消" becomes "[语音通话]对方已取消".
  const isSaid = !recordType || recordType === PVMergeSingleRecordType.kSingle_Record_Finish;
  return isSaid ? text : t("{a}{b}", { a: `[${callName(inviteType)}]`, b: text });
}

function callName(type: number | undefined): string {
  if (type === VoipRoomType.kRemoteAssistAsk || type === VoipRoomType.kRemoteAssistInvite) return t("远程协助");
  // Whatever is left counts as a video call, a missing type included.
  return type === VoipRoomType.kSingleVoiceType ? t("语音通话") : t("视频通话");
}

/** A message in one line. */
export async function getMessageAbstract(
  message: PageMessage,
  viewer: Viewer,
  place: Place = {},
): Promise<MessageAbstract> {
  if (!message.messageId) return {};
  const showConvName = conversationBefore(message, place);
  // This result has no text, and showConvName may be an empty string in it, whereas the usual
  // result below leaves the key out.
  if (shouldRenderWithUserCorpMessage(message)) {
    return { showConvName, showInviteControlMessage: true, msg: groupEventOf(message) };
  }
  const userid = senderBefore(message, viewer, place);
  // Without a named sender there is no mention notice either, since "@ 了我" needs somebody before
  // it.
  const mention = userid && mentionNotice(message, viewer, place);
  // describe is async, so a throw inside any rule arrives here as a rejection. Only the text is
  // replaced then; the names worked out above are kept.
  const text = mention || (await describe(message, viewer).catch(unreadable));
  // The colon parts a name from what was said: "x" from user 8 in a group gives "：x". A mention
  // notice or a revocation goes on from the name as one sentence and takes none.
  const hasColon = userid && !mention && !isRevoke(message) && !place.isSearchHit;
  // Spreading undefined, false or an empty string adds no key, so the optional fields are there
  // only when they say something.
  return {
    text: hasColon ? t("：") + text : text,
    ...(userid && { userid }),
    ...(showConvName && { showConvName }),
    ...(isUnheard(message, viewer) && !place.isNotification && { isUnheard: true }),
  };
}

/** A message that cannot be described must not keep its row from being drawn. */
function unreadable(fault: unknown): string {
  // Hands the fault to the page's global error handling without throwing it here.
  reportError(fault);
  return t("[此消息无法显示]");
}

async function describe(message: PageMessage, viewer: Viewer): Promise<string> {
  // A revoked text message must go on to the table, where the rule for revoked ones keeps its
  // words from being shown.
  if (is.isTextMsg(message) && !isRevoke(message)) return describeText(message, viewer);
  const [, describeKind] = DESCRIPTIONS.find(([rule]) => rule(message)) ?? [];
  return describeKind ? (describeKind(message, viewer) ?? "") : t("[暂不支持此消息类型]");
}

async function describeText(message: PageMessage, viewer: Viewer): Promise<string> {
  const { conversationId, richMessage = [] } = message;
  const hasMentions = richMessage.some((item) => "atUserId" in item);
  // The names have to be in place before the items are turned into text below. Messages without
  // mentions skip the wait.
  if (hasMentions) await nameMentions(richMessage, conversation_cache.peekConv(conversationId), viewer);
  const typed = richMessage.map((item) => describeItem(item, viewer)).join("");
  // Applications write with tags, so a link "see", a <br/> and "x" give "see", a line break and
  // "x". Elsewhere a typed "<b>" is plain text and stays.
  const text = isAppConversation({ conversationId }) ? getAtagContent(typed, false) : typed;
  return isGroupNotice(message) ? t("[群公告]{a}", { a: text }) : text;
}

function describeItem(item: RichTextItem, viewer: Viewer): string {
  if (!("atUserId" in item)) {
    const text = replaceEmoji(plainText(item), () => t("[表情]"));
    // The chat shows a picture only for a chosen face, not for the same name typed in brackets.
    return "emotion" in item ? withShownFaces(text) : text;
  }
  // The viewer is named from her own record, not by a nickname in the group. The blank keeps the
  // name apart from the words behind it.
  return item.atUserId === viewer.user.userId ? `@${fomateName(viewer.user, viewer)} ` : plainText(item);
}

function isUnheard(message: PageMessage, viewer: Viewer): boolean {
  // A missing hasRead counts as unheard, like 0. The viewer's own recordings are left out.
  return is.isVoiceMsg(message) && !isRevoke(message) && !message.hasRead && message.sender !== viewer.user.userId;
}

/** The person whose name is shown before the text. In the folder of other companies everybody's is. */
function senderBefore(message: PageMessage, viewer: Viewer, { conversation }: Place): UserId | undefined {
  // Comes first so that events stay without a name in the folder of other companies too, where the
  // next check would give one.
  if (getIsControlMsg(message.contentType)) return undefined;
  const { conversationId } = message;
  const sender = message.sendUser?.userId || message.sender;
  // Stands before the comparison with the viewer, so her own messages are named here as well.
  // Revoked ones follow the ordinary rule below.
  if (isOutterConv(conversation) && !isRevoke(message)) return sender;
  // A single chat names nobody, except when a message is revoked: "撤回了一条消息" needs somebody who did
  // it.
  const isNamed =
    isGroupConversation({ conversationId }) || (isRevoke(message) && isSingleConversation({ conversationId }));
  return isNamed && sender !== viewer.user.userId ? sender : undefined;
}

/** A notice says first that the person was mentioned. */
function mentionNotice(message: PageMessage, viewer: Viewer, { conversation, isNotification }: Place): string {
  // An empty string means that there is no notice, and the caller goes on to describe the message.
  if (!isNotification || isRevoke(message) || isOutterConv(conversation)) return "";
  const mentioned = (message.richMessage ?? []).flatMap((item) => ("atUserId" in item ? item.atUserId : []));
  // Asked before the check for everybody, so a message that mentions both says "@ 了我".
  if (mentioned.some((id) => id === viewer.user.userId)) return t("@ 了我");
  return mentioned.includes(EVERYBODY) ? t("@ 了所有人") : "";
}

function conversationBefore({ conversationId }: PageMessage, { conversation: place }: Place): string {
  if (isAppFolderConv(place)) {
    // An application that is not known or has an empty name goes by the general word, which gives
    // "应用提醒：".
    return t("{a}：", { a: getConvName(conversation_cache.peekConv(conversationId)) || t("应用提醒") });
  }
  // A single chat in the folder of other companies gets no name here, as senderBefore already
  // names the person.
  if (!isOutterConv(place) || !isGroupConversation({ conversationId })) return "";
  const group = conversation_cache.peekConv(conversationId);
  // A group that is not in the cache is treated like one without a name of its own: both read
  // "[群聊]", while "Team" reads "[Team]".
  const name = !group || group.isDefaultName ? t("[群聊]") : `[${group.name}]`;
  // Some languages put a blank between the name and what was said there.
  return t("{a}{b}", { a: name, b: "" });
}

/** The fields from which a row makes the sentence about a group event. */
function groupEventOf(message: PageMessage): GroupEvent {
  const { messageId, conversationId, contentType, sender, senderCorpanyId, senderCorpanyName } = message;
  const { controlContent, invitees, inviteeCorps, originUidOfSConv, modifyAdminInfo, conversationInvite } = message;
  // The fields are picked one by one, so a view that needs a further one gets it only if it is
  // added here. conversationInvite changes its name on the way.
  return {
    messageId,
    conversationId,
    contentType,
    sender,
    senderCorpanyId,
    senderCorpanyName,
    controlContent,
    invitees,
    inviteeCorps,
    originUidOfSConv,
    modifyAdminInfo,
    conversationInviteType: conversationInvite,
    isReConstructed: true,
  };
}
