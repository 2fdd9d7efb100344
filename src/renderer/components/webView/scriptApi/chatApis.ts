/*
 * Opens a chat for a page, either a known one by its id or a new one with the people named, and
 * can send a link into it. `openChat` gathers everything that the question to the person needs,
 * asks, and only then creates, sends and switches. Ids of the page are exchanged through requests
 * for the client's own, and the id of a new chat is exchanged back for the answer.
 */
import type { OutgoingLink } from "../../../../bridge/commands/message.ts";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcSend } from "../../../../bridge/pageHelpers.ts";
import { ConversationRefusal } from "../../../../common/codes/conversation.ts";
import { agrees, ask } from "../../../lib/appHelper.ts";
import { getConvName } from "../../../lib/conversation/conversationNames.ts";
import { ipcGetConversationById } from "../../../lib/conversation/requests.ts";
import { getChatMaxCount } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { type ChatToOpen, newChat } from "../../../store/askedChat.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";
import { idsIn, peopleCalled } from "./people.ts";
import { askToOpen } from "./questions.ts";
import { linkIn } from "./sharingApis.ts";

/**
 * Each refusal in `openChat` looks the same to the page, whether the site, the chat or the members
 * were the problem.
 */
const refused = () => failed(undefined, { error: 3 });

export const openEnterpriseChat = (call: ScriptCall, host: ScriptHost) => openChat(call, host);

/**
 * The link is read before the chat is opened, because the question shows its title.
 */
export const openChatWithMsg = async (call: ScriptCall, host: ScriptHost) =>
  openChat(call, host, call.params.msg ? await linkIn(call.params.msg, host) : undefined);

/** Opens a chat after the person has agreed. The page only gets an answer when a new chat was created: its id. */
async function openChat(call: ScriptCall, host: ScriptHost, link?: OutgoingLink): Promise<ScriptAnswer | undefined> {
  const { params, origin } = call;
  const agentId = await host.agents.idFor(origin);
  if (agentId === undefined) return refused();
  const chatId = textOf(params.chatId);
  const known = chatId ? await chatCalled(chatId, agentId) : undefined;
  // A chat id takes precedence: the lists of members are then not read, so an id that leads to no
  // chat ends in a refusal instead of a new chat.
  const members = chatId ? [] : await membersFor(params, agentId);
  if (!known && members.length === 0) return refused();
  const isHasMsg = link !== undefined;
  const shown = known ? knownChat(known, isHasMsg) : await newChat(members, isHasMsg);
  const msgInfo = link && t("[链接]{a}", { a: link.title });
  // A person who declines leaves no trace: nothing has been created by then, and the page gets no
  // answer.
  if (!(await askToOpen(call, host, { ...shown, isHasMsg, msgInfo }))) return undefined;

  // `known` and `made` exclude each other. A failed creation leaves both empty and ends in the
  // refusal below.
  const made = known ? undefined : await create(params, members);
  const conversationId = known?.conversationId ?? made?.conversationId;
  if (!conversationId) return refused();
  if (link) ipcSend("webViewSendMessage", [{ conversationId }], link);
  ipcSend("resetCurrentConversation", { conversationId });
  // For a known chat `made` is undefined, and so is the answer.
  return made && toldOf(made.roomId, agentId);
}

/**
 * When the exchange fails the page hears nothing, although the chat exists and is already open.
 */
async function toldOf(roomId: string, agentId: number): Promise<ScriptAnswer | undefined> {
  const { code, data } = await request("conversation/exchangeRoomIdToChatId", { roomId, agentId: agentId || "" });
  return code === 0 ? ok({ chatId: data.chatId }) : undefined;
}

async function chatCalled(chatId: string, agentId: number): Promise<ConversationRecord | undefined> {
  const { code, data } = await request("conversation/exchangeChatIdToRoomId", { chatId, agentId: agentId || "" });
  return code === 0 ? ipcGetConversationById(data.conversationId) : undefined;
}

/** The members of a new chat, without people who cannot be added. */
async function membersFor({ userIds, externalUserIds }: ScriptCall["params"], agentId: number): Promise<UserId[]> {
  // People inside and outside of the organisation are looked up together, and the limit below
  // counts their sum. With a limit of 100, 60 and 50 make 110, so no chat is offered.
  const named = await peopleCalled({ userIds: idsIn(userIds), openIds: idsIn(externalUserIds) }, agentId);
  const count = named.userIds.length + named.openIds.length;
  if (count === 0 || count > (await getChatMaxCount())) return [];
  const { code, data } = await request("conversation/createConversationBeforeVerifyUserId", {
    agentId: agentId || "",
    userIds: named.userIds,
    ...(named.openIds.length > 0 && { externalIds: named.openIds }),
  });
  const { userIdList = [], userList = [], msg: message = "" } = data ?? {};
  // A list of ids is taken as it is, whatever the code. The questions below concern the one code
  // for people who cannot join; with another code the list is empty and the caller refuses.
  if (code !== ConversationRefusal.someCannotJoin || userIdList.length > 0) return userIdList;
  // The person can go on with the remaining people. Declining gives an empty list, which the page
  // sees as a refusal.
  if (userList.length > 0) return (await agrees({ message })) ? userList : [];
  // Nobody is left to add, so this merely informs the person: its one button cancels.
  await ask({ type: "info", title: t("提示"), message, buttons: [t("取消")] });
  return [];
}

const knownChat = (conv: ConversationRecord, isHasMsg: boolean): ChatToOpen => ({
  title: isHasMsg ? t("发送给") : t("打开会话"),
  topInfo: getConvName(conv),
  conv,
});

/**
 * The page's values can have any type, so they are converted here: a name that is no text or
 * number becomes an empty one, the switches become true or false.
 */
async function create({ groupName, saveToContacts, openNickName }: ScriptCall["params"], userIdList: UserId[]) {
  const { code, data } = await request("conversation/createConversationByParam", {
    groupName: textOf(groupName),
    userIdList,
    saveToContacts: Boolean(saveToContacts),
    openNickName: Boolean(openNickName),
  });
  return code === 0 ? data : undefined;
}
