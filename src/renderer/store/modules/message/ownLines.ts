import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { toast } from "../../../lib/appHelper.ts";
import { isGroupConversation } from "../../../lib/conversation/rules.ts";
import { createLocalMsg } from "../../../lib/message/notices.ts";
import { t } from "../../../lib/translator.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { pagingActions } from "./paging.ts";
import type { MessageState } from "./state.ts";

export type OwnLines = ReturnType<typeof ownLines>;

/** Lines in a chat that only whoever is signed in sees: mostly why something was not sent. */
export function ownLines(
  state: Pick<MessageState, "currentConversationId">,
  messages: OpenMessages,
  { showNewest }: Pick<ReturnType<typeof pagingActions>, "showNewest">,
) {
  /** Lines are read there and nowhere else. */
  const isOpen = ({ conversationId }: { conversationId: ConversationId }) =>
    conversationId === state.currentConversationId;

  /** Lines that this page adds to the open conversation itself. For one that was left they come too late. */
  async function addLocalControlMessages(given: PageMessage[]): Promise<void> {
    const notices = given.filter(isOpen);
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
    if (isOpen(line)) await addLocalControlMessages([createLocalMsg(line)]);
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
    else if (code !== 0) toast(t("发送失败，请重试"));
    return code === 0;
  }

  return { isOpen, addLocalControlMessages, tellWhy, sendControlMessage, canSendSessionMessage };
}
