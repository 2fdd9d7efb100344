import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../bridge/native.ts";
import { ipcSend } from "../../bridge/pageHelpers.ts";
import type { Found } from "../../bridge/relayedMessages.ts";
import { ConversationRefusal } from "../../common/codes/conversation.ts";
import { toParams } from "../../common/urlHelper.ts";
import { ask } from "../lib/appHelper.ts";
import { Event } from "../lib/event.ts";
import { reasonOf } from "../lib/reasonOf.ts";
import { requestInTime } from "../lib/requestInTime.ts";
import { t } from "../lib/translator.ts";
import { agreesToChat, newChat } from "./askedChat.ts";
import { useMessage } from "./modules/Message.ts";
import { checkAndOpenMultiVoip, checkAndOpenVoip } from "./voipUtil.ts";

/*
 * Links from other programs and web pages into the client. They contain ids that belong to those programs, which the
 * server has to translate.
 */

type Parameters = Partial<Record<string, string>>;

/** The first of these words found in a link decides what it does. Other links are ignored. */
const KINDS: [word: string, follow: (given: Parameters) => Promise<void>][] = [
  ["openconversation", openConversation],
  ["message", openMessages],
  ["launch", launch],
  // Used by shortcuts on the desktop.
  ["opencabora", async () => void request("cabora/openCabora")],
  ["opennotaro", async () => void request("cabora/openNotaro")],
  ["requst3rdapp_result", async (given) => Event.$emit("3rdcallback", given)],
];

export async function followLink(link: string): Promise<void> {
  const [, follow] = KINDS.find(([word]) => link.includes(word)) ?? [];
  await follow?.(toParams(link) ?? {});
}

async function openConversation(given: Parameters): Promise<void> {
  if (given.chatid) jumpTo(await chatCalled(given.chatid, given));
  else if (given.userid) await openMessages(given);
}

async function openMessages(given: Parameters): Promise<void> {
  const found = await chatWith((given.userid ?? "").split(";").filter(Boolean), given);
  if (found) jumpTo(found);
}

function jumpTo(found: Found): void {
  ipcSend("resetCurrentConversation", found);
}

const failure = (answer: NativeResult, otherwise: string): Found => ({ err: 1, msg: reasonOf(answer, otherwise) });

const application = ({ agentid = "", corpid = "" }: Parameters) => ({
  agentId: Number.parseInt(agentid, 10) || 0,
  corpId: corpid,
});

async function chatCalled(chatId: string, given: Parameters): Promise<Found> {
  const answer = await requestInTime("conversation/exchangeChatIdToRoomId", { chatId, ...application(given) });
  return answer.code === 0 ? known(answer.data.conversationId) : failure(answer, t("会话id不合法"));
}

async function known(id: ConversationId): Promise<Found> {
  const conversation = await useMessage().refreshConversationById(id);
  return conversation ? { conversationId: id } : { err: 1, msg: t("找不到当前会话") };
}

/** Nothing if there is no conversation and the person knows why. */
async function chatWith(names: string[], given: Parameters): Promise<Found | undefined> {
  const asked = { userIds: names, ...application(given) };
  const exchanged = await requestInTime("profile/exchangeUserId2VidHasCorp", asked);
  const pairs = exchanged.code === 0 ? exchanged.data.zorbinUserId2UserId : [];
  const people = pairs.flatMap((pair) => Object.values(pair) as UserId[]);
  // If one of the people is unknown, this would open a conversation with the wrong members.
  if (people.length === 0 || people.length < names.length) return failure(exchanged, t("用户信息获取失败"));

  const opened = await requestInTime("conversation/canOpenConversation", { userIds: people });
  const { code, data } = opened;
  if (code === 0 && data.conversationId) return known(data.conversationId);
  if (code !== ConversationRefusal.notCreated) return failure(opened, t("打开会话失败"));
  const members = data.userIdList ?? people;
  // Any program and any web page can open such a link, so nobody gets into a group by it without the person's will.
  const chat = await newChat(members);
  const isGroup = members.length > 1;
  if (isGroup) chat.topInfo = t("有链接要求创建 {a} 人的群聊", { a: chat.topInfo });
  if (!(await agreesToChat(chat))) return undefined;
  const made = await useMessage().createConversation({ userIds: members, jumpTo: false });
  return made ? { conversationId: made.conversationId } : undefined;
}

/** Starts a call for a web application, which has got a code for it that soon expires. */
async function launch({ type, launch_code, is_video: isVideo = "0" }: Parameters): Promise<void> {
  if (type !== "openvoip") return;
  if (!launch_code) return explain(t("参数错误"));
  const answer = await requestInTime("workbench/checkLaunchCode", { launch_code });
  if (answer.code !== 0) return explain(reasonOf(answer, t("网络连接错误，请检查网络")));
  const { data } = answer;
  if (data.type === "multi_voip") await checkAndOpenMultiVoip(data.multi_users, data.agentid, isVideo);
  else await checkAndOpenVoip(data.vid ? { userId: data.vid, type: 1, isVideo } : { novid: true });
}

async function explain(message: string): Promise<void> {
  await ask({ type: "info", title: t("提示"), message, buttons: [t("确定")], showMask: true });
}
