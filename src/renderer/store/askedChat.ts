import { shallowRef } from "vue";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";
import { t } from "../lib/translator.ts";
import { userPool } from "../lib/userPool.ts";
import { useUser } from "./modules/User.ts";

/** What the question before a chat opens says. */
export interface ChatToOpen {
  title: string;
  topInfo: string;
  userIds?: readonly UserId[];
  conv?: ConversationRecord;
  isHasMsg?: boolean;
  msgInfo?: string;
}

/** A chat that does not exist yet, with these people. */
export async function newChat(members: readonly UserId[], isHasMsg = false): Promise<ChatToOpen> {
  const [first, ...others] = members;
  if (others.length > 0) {
    const title = isHasMsg ? t("创建群聊并发送链接") : t("创建群聊");
    // Whoever asks may have named the signed-in person too.
    const userIds = [...new Set([useUser().currUserInfo.userId!, ...members])];
    return { title, topInfo: String(userIds.length), userIds };
  }
  const a = (await userPool.getByUserId(first!))?.name ?? "";
  const [title, topInfo] = isHasMsg
    ? [t("发送给"), t("发送给：{a}", { a })]
    : [t("打开会话"), t("打开与 {a} 的会话", { a })];
  return { title, topInfo, userIds: members };
}

/** The question whether a link may create a chat. The main window shows it. */
export const askedChat = shallowRef<{ chat: ChatToOpen; answer(agrees: boolean): void }>();

/** Asks the person. A later question takes the place of this one, which counts as refused then. */
export function agreesToChat(chat: ChatToOpen): Promise<boolean> {
  askedChat.value?.answer(false);
  return new Promise((resolve) => {
    const answer = (agrees: boolean) => {
      askedChat.value = undefined;
      resolve(agrees);
    };
    askedChat.value = { chat, answer };
  });
}
