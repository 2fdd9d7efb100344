/*
 * Works out what a conversation is called. getConvName decides from the record and the workbench
 * applications alone; getConvDisplayName adds what needs people, namely the peer of a chat of two
 * and the members of an unnamed group, and falls back to getConvName. The asynchronous path writes
 * gender, avatar and company into the record it is given, and setConvData stores the name there as
 * well. setConvCorpName leaves the record alone and reports the company through an event.
 */
import type { ConversationInRow, ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { AppId, WorkbenchApp } from "../../../bridge/workbench.ts";
import { ConversationType } from "../../../common/codes/conversation.ts";
import { customizationConfig } from "../../../common/customizationConfig.ts";
import { Event } from "../event.ts";
import { i18n, t } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { conversationKind, getAppIdFromAppConv, isExternalConv, isMvNotiConv, isSingleConversation } from "./rules.ts";
import { nameInConversation, userDisplayName, type Viewer } from "./userNames.ts";

/** Finds an application of the workbench. */
export type FindApp = (appId: AppId) => Pick<WorkbenchApp, "appName"> | undefined;

/**
 * These win over the record's own name and over any application: a MAIL conversation with an appId
 * is still called 邮箱.
 */
const FIXED_NAMES: Partial<Record<ConversationType, string>> = {
  [ConversationType.Admin]: "小秘书",
  [ConversationType.Mail]: "邮箱",
  [ConversationType.ServiceNotification]: "服务通知",
  [ConversationType.Cabora]: "Cabora",
  [ConversationType.Notaro]: "Notaro",
  [ConversationType.AppFolder]: "应用提醒",
};

/** Names of conversations that mostly come without one. */
const USUAL_NAMES: Partial<Record<ConversationType, string>> = {
  [ConversationType.Announce]: "公告",
  [ConversationType.Approval]: "审批",
  [ConversationType.CalendaAssistant]: "日程助手",
  [ConversationType.ChatPermissionsApply]: "聊天申请",
  [ConversationType.FileAssist]: "文件传输助手",
  [ConversationType.Group]: "群聊",
  [ConversationType.IndustryNews]: "行业资讯",
  [ConversationType.Meeting]: "会议",
  [ConversationType.OuterConv]: "外部聊天",
  [ConversationType.Payment]: "薪酬",
  [ConversationType.ShieldConversationGroup]: "已屏蔽的群聊",
  [ConversationType.SMS]: "短信",
  [ConversationType.WorkJournal]: "工作日志",
};

/** The conversation's own name. For a chat of two people see `getConvDisplayName`. */
export function getConvName(conversation: ConversationInRow | undefined, findApp?: FindApp): string {
  if (!conversation) return "";
  const kind = conversationKind(conversation);
  const fixed = kind && FIXED_NAMES[kind];
  if (fixed) return t(fixed);
  // The name of a messenger conversation is built from the application's configured name, and the
  // stored one is ignored.
  const name = isMvNotiConv(conversation) ? messengerName() : conversation.name;
  // Not translated.
  if (kind === ConversationType.Emergency && !name) return "紧急通知";
  const isOfApp = kind === ConversationType.App || Boolean(conversation.appId);
  // Application data in the record goes before the workbench. The creatorId serves as the
  // application's id here, so "5" is looked up as 5.
  const own = isOfApp ? (conversation.appInfo ?? findApp?.(Number(conversation.creatorId))) : undefined;
  // A meeting takes its application's id from the conversation instead, and any appInfo in the
  // record is not used for it.
  const app = kind === ConversationType.Meeting ? findApp?.(getAppIdFromAppConv(conversation)) : own;
  const usual = kind && USUAL_NAMES[kind];
  // An empty string counts as missing at each step. "O:5" with the name "named" becomes "Leave" if
  // application 5 has that name, and stays "named" if it is not found.
  return app?.appName || name || (usual ? t(usual) : "");
}

function messengerName(): string {
  // Read at each call, since the application's name depends on the current locale.
  return t("{a}提醒", { a: customizationConfig[i18n.locale].appName });
}

/** The name that views show. Names and companies that are read for it are stored in the record. */
export async function getConvDisplayName(
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
  findApp?: FindApp,
): Promise<string> {
  if (!conversation) return "";
  // Messenger conversations are sent this way even if they count as single, because their name
  // does not come from a person.
  if (!isSingleConversation(conversation) || isMvNotiConv(conversation)) {
    return (await namesOfPeople(conversation, viewer)) || getConvName(conversation, findApp);
  }

  const { memberList = [], name } = conversation;
  // A chat with oneself has one member. Without this check getUserIdFromSingleConv would answer
  // the creatorId.
  const isAlone = memberList.length === 1 && memberList[0]?.userId === viewer.user.userId;
  if (isAlone) return userDisplayName(viewer.user, viewer);
  const userId = getUserIdFromSingleConv(conversation, viewer.user.userId);
  // The id is empty when the record has no member list yet, so the stored name is all there is.
  if (!userId) return name;
  // The cached user is preferred, which spares a wait. Pictures are not asked for, as only names
  // and companies are needed.
  const user = userPool.getCachedByUserId(userId) ?? (await userPool.getByUserId(userId, { needAvatar: false }));
  if (!user) return getConvName(conversation, findApp);

  // Overwrites both fields even when the user has no value for them, so data of an earlier read
  // does not stay behind.
  Object.assign(conversation, { gender: user.gender, localAvatar: user.avatarLocalPath });
  if (user.corpany && conversation.externalType) {
    conversation.convcorpname = user.externalCompanyName || user.corpany.corpShortName;
  }
  return userDisplayName(user, viewer) || name;
}

/** The names of members, for a group without a name. */
async function namesOfPeople(conversation: ConversationRecord, viewer: Viewer): Promise<string> {
  // Groups with a chosen name stop here with "", which makes the caller go on to getConvName.
  const { isDefaultName, titleIdList } = conversation;
  if (!isDefaultName) return "";
  const people = await userPool.getsByUserIdArr(titleIdList, { arraytype: true, needAvatar: false });
  return people.map((user) => nameInConversation(user, viewer, conversation, true)).join(t("、"));
}

export async function setConvData(
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
  findApp?: FindApp,
): Promise<ConversationRecord | undefined> {
  const name = await getConvDisplayName(conversation, viewer, findApp);
  // An empty result keeps the old name. The record is changed in place, and the same object is
  // returned.
  if (conversation && name) conversation.name = name;
  return conversation;
}

/** The other person of a chat of two. */
export function getUserIdFromSingleConv(
  conversation: ConversationInRow | undefined,
  currentUserId: UserId | undefined,
): UserId | "" {
  if (!isSingleConversation(conversation) || !conversation?.memberList) return "";
  const [first, second, third] = conversation.memberList;
  // Only a list of exactly two members tells who the other one is. With one member, or three and
  // more, the creatorId is taken.
  if (!first || !second || third) return conversation.creatorId;
  // For members 7 and 8 and the current user 7 this answers 8. If the current user is neither of
  // them, or unknown, the first member is answered.
  return first.userId === currentUserId ? second.userId : first.userId;
}

export function conversationIsSingle(conversation: ConversationInRow | undefined): boolean {
  return isSingleConversation(conversation) && Boolean(conversation?.memberList?.length);
}

/** Finds the company of the other person. The row is told by "updateConvCorpShortName". */
export async function setConvCorpName(conversation: ConversationRecord, viewer: Viewer): Promise<void> {
  // The first check also guarantees a member list for the search below. A company that is already
  // in the record ends the work before any user is read.
  if (!conversationIsSingle(conversation) || conversation.convcorpname || !isExternalConv(conversation)) return;
  const peer = conversation.memberList.find(({ userId }) => userId !== viewer.user.userId);
  const user = peer && (await userPool.getByUserId(peer.userId));
  // corpShortName is required even if externalCompanyName is present, although the latter is
  // preferred below. A list without another person ends here too.
  if (!user?.isExternal || !user.corpany?.corpShortName) {
    console.error("[item] shortname is null!", peer?.userId);
    return;
  }
  const { conversationId } = conversation;
  const corpName = user.externalCompanyName || user.corpany.corpShortName;
  Event.$emit("updateConvCorpShortName", { conversationId, corpName });
}
