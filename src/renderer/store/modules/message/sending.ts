import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { toast } from "../../../lib/appHelper.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { isGroupConversation } from "../../../lib/conversation/rules.ts";
import { error } from "../../../lib/log.ts";
import { createLocalMsg, isLocalNotice } from "../../../lib/messageTool/notices.ts";
import { t } from "../../../lib/translator.ts";
import type { MessageEntry } from "./messageList.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { pagingActions } from "./paging.ts";
import type { MessageState } from "./state.ts";

export type SendMessagePayload = ArgsOf<"message/sendMessage">;

/** What people do with messages. The list follows by the engine's pushes; each answer says whether it worked. */
export function sendingActions(
  state: Pick<MessageState, "currentConversationId">,
  messages: OpenMessages,
  { showNewest }: Pick<ReturnType<typeof pagingActions>, "showNewest">,
) {
  async function sendMessage(payload: SendMessagePayload): Promise<boolean> {
    return !isEmptyText(payload) && (await postMessage(payload)) === undefined;
  }

  /** One that failed. It stays where it is until the engine has taken it. */
  async function resendMessage({ messageId }: MessageEntry): Promise<boolean> {
    const { code, message } = await request("message/resendMessage", { messageId });
    if (code === 0) return true;
    error(`[resendMessage] ${messageId}: ${code}`);
    toast(message || t("发送失败"));
    return false;
  }

  async function revokeMessage({ messageId }: MessageEntry): Promise<boolean> {
    const { code } = await request("message/revokeMessage", { messageId });
    return code === 0;
  }

  /** For whoever is signed in: the others keep theirs. */
  async function deleteMessages(entries: readonly MessageEntry[]): Promise<boolean> {
    const messageIds = entries.map(({ messageId }) => messageId);
    const { code } = await request("message/deleteMessages", { messageIds });
    if (code !== 0) return false;
    for (const { conversationId: id, messageId } of entries) {
      if (lastMessageCache.get(id)?.messageId === messageId) lastMessageCache.deleteWithConvId(id);
    }
    // The engine tells of the others.
    const notices = entries.filter(isLocalNotice).map(({ messageId }) => messageId);
    if (notices.length > 0) messages.inTurn(() => messages.DEL_MESSAGES(notices));
    return true;
  }

  /** Lines that this page adds to the open conversation itself. For one that was left they come too late. */
  async function addLocalControlMessages(given: PageMessage[]): Promise<void> {
    const notices = given.filter(({ conversationId }) => conversationId === state.currentConversationId);
    if (notices.length === 0) return;
    if (messages.haveMoreNew.value) await showNewest();
    await messages.take(
      async () => notices,
      (ready) => {
        messages.ADD_MESSAGES(ready);
        messages.scrollToBottomAuto.value = true;
      },
    );
  }

  /** Why something was not sent. Whoever has gone on to another chat hears of it too. */
  async function tellWhy(line: Parameters<typeof createLocalMsg>[0]): Promise<void> {
    if (line.conversationId === state.currentConversationId) await addLocalControlMessages([createLocalMsg(line)]);
    else toast(line.controlContent);
  }

  /** A line in the chat that stays, for nobody but whoever is signed in. */
  async function sendControlMessage(line: ArgsOf<"conversation/saveModelMessageAndNotify">): Promise<void> {
    await request("conversation/saveModelMessageAndNotify", line);
  }

  /** Where a group does not take messages, a line in the chat says why. */
  async function canSendSessionMessage(conversationId: ConversationId): Promise<boolean> {
    if (!isGroupConversation({ conversationId })) return true;
    const answer = await request("message/canSendSessionMessage", { conversationId });
    const { code, controlContent, contentType } = answer;
    if (code !== 0 && controlContent && contentType) await tellWhy({ conversationId, contentType, controlContent });
    else if (code !== 0) toast(t("发送失败"));
    return code === 0;
  }

  /** An administrator's answer to somebody who wants to sign in on a new device. Whether it was taken. */
  async function adminDeviceCheck(answer: ArgsOf<"message/adminDeviceCheck">): Promise<boolean> {
    return (await request("message/adminDeviceCheck", answer)).code === 0;
  }

  return {
    adminDeviceCheck,
    sendMessage,
    resendMessage,
    revokeMessage,
    deleteMessages,
    addLocalControlMessages,
    tellWhy,
    sendControlMessage,
    canSendSessionMessage,
  };
}

export interface SendingFailure {
  /** The engine is gone: nobody knows whether it has accepted the message. */
  isOpen: boolean;
  reason: string;
}

export const UNREACHABLE = 4;

export async function postMessage(payload: SendMessagePayload): Promise<SendingFailure | undefined> {
  const { code, message } = await request("message/sendMessage", payload);
  if (code === 0) return undefined;
  error(`[sendMessage] ${payload.conversationId}: ${code} ${message}`);
  return { isOpen: code === UNREACHABLE, reason: message || t("发送失败") };
}

function isEmptyText(payload: SendMessagePayload): boolean {
  return "texts" in payload && !payload.applicationEmotion && payload.texts.every(({ content }) => content === "");
}
