import { request } from "../../../../bridge/ipcBridge.ts";
import type { ArgsOf, ResultOf } from "../../../../bridge/native.ts";
import { toast } from "../../../lib/appHelper.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { error } from "../../../lib/log.ts";
import { isLocalNotice } from "../../../lib/message/notices.ts";
import { handToEngine, type SendMessagePayload } from "../../../lib/messageAccess/messages.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import type { MessageEntry } from "./messageList.ts";
import type { OpenMessages } from "./openMessages.ts";

/**
 * Sends again, recalls and deletes messages. The list follows by the engine's pushes; each answer says whether it
 * worked.
 */
export function sendingActions(messages: Pick<OpenMessages, "inTurn" | "DEL_MESSAGES">) {
  async function sendMessage(payload: SendMessagePayload): Promise<boolean> {
    return !isEmptyText(payload) && (await handToEngine(payload)).code === 0;
  }

  /** Sends a failed message again. It keeps its place until the engine has accepted it. */
  async function resendMessage({ messageId }: Pick<MessageEntry, "messageId">): Promise<boolean> {
    const answer = await requestInTime("message/resendMessage", { messageId });
    if (answer.code === 0) return true;
    error(`[resendMessage] ${messageId}: ${answer.code}`);
    toast(reasonOf(answer, t("发送失败，请重试")));
    return false;
  }

  /** The time for it may have run out since the menu was opened. */
  async function revokeMessage({ messageId }: Pick<MessageEntry, "messageId">): Promise<boolean> {
    const answer = await requestInTime("message/revokeMessage", { messageId });
    if (answer.code === 0) return true;
    error(`[revokeMessage] ${messageId}: ${answer.code}`);
    toast(reasonOf(answer, t("操作失败，请重试！")));
    return false;
  }

  /** Deletes messages for this person only. */
  async function deleteMessages(
    entries: readonly Pick<MessageEntry, "conversationId" | "messageId">[],
  ): Promise<ResultOf<"message/deleteMessages">> {
    const messageIds = entries.map(({ messageId }) => messageId);
    const answer = await requestInTime("message/deleteMessages", { messageIds });
    if (answer.code !== 0) return answer;
    for (const { conversationId: id, messageId } of entries) {
      if (lastMessageCache.get(id)?.messageId === messageId) lastMessageCache.deleteWithConvId(id);
    }
    // Lines that only this page knows are removed here; the engine tells of the others.
    const notices = entries.filter(isLocalNotice).map(({ messageId }) => messageId);
    if (notices.length > 0) messages.inTurn(() => messages.DEL_MESSAGES(notices));
    return answer;
  }

  /** An administrator's answer to somebody who wants to sign in on a new device. Answers whether it was accepted. */
  async function adminDeviceCheck(answer: ArgsOf<"message/adminDeviceCheck">): Promise<boolean> {
    return (await request("message/adminDeviceCheck", answer)).code === 0;
  }

  return {
    adminDeviceCheck,
    sendMessage,
    resendMessage,
    revokeMessage,
    deleteMessages,
  };
}

function isEmptyText(payload: SendMessagePayload): boolean {
  return "texts" in payload && !payload.applicationEmotion && payload.texts.every(({ content }) => content === "");
}
