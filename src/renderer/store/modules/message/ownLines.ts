import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { toast } from "../../../lib/appHelper.ts";
import { isGroupConversation } from "../../../lib/conversation/rules.ts";
import { createLocalMsg } from "../../../lib/message/notices.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { t } from "../../../lib/translator.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { pagingActions } from "./paging.ts";
import type { MessageState } from "./state.ts";

export type OwnLines = ReturnType<typeof ownLines>;

/** Lines in a chat that only this person sees: mostly why something was not sent. */
export function ownLines(
  state: Pick<MessageState, "currentConversationId">,
  messages: OpenMessages,
  { showNewest }: Pick<ReturnType<typeof pagingActions>, "showNewest">,
) {
  /** Only the open conversation shows lines. */
  const isOpen = ({ conversationId }: { conversationId: ConversationId }) =>
    conversationId === state.currentConversationId;

  /** Adds lines to the open conversation. They are dropped when it has been left. */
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

  /** Says why something was not sent, by a toast when the person has gone to another chat. */
  async function tellWhy(line: Parameters<typeof createLocalMsg>[0]): Promise<void> {
    if (isOpen(line)) await addLocalControlMessages([createLocalMsg(line)]);
    else toast(line.controlContent);
  }

  /** Adds a line that is stored, and that only this person sees. */
  async function sendControlMessage(line: ArgsOf<"conversation/saveModelMessageAndNotify">): Promise<void> {
    await request("conversation/saveModelMessageAndNotify", line);
  }

  /** Whether the group accepts messages. If not, a line in the chat says why. */
  async function canSendSessionMessage(conversationId: ConversationId): Promise<boolean> {
    if (!isGroupConversation({ conversationId })) return true;
    const answer = await request("message/canSendSessionMessage", { conversationId });
    const { code, controlContent, contentType } = answer;
    if (code !== 0 && controlContent && contentType) await tellWhy({ conversationId, contentType, controlContent });
    else if (code !== 0) toast(reasonOf(answer, t("发送失败，请重试")));
    return code === 0;
  }

  return { isOpen, addLocalControlMessages, tellWhy, sendControlMessage, canSendSessionMessage };
}
