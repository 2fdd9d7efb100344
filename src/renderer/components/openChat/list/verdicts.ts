import type { MessageId } from "../../../../bridge/ids.ts";
import { useBus } from "../../../lib/listening.ts";
import { getMsgUniqid } from "../../../lib/message/records.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { downloadMsg, resendMsg } from "../../../store/fileActions.ts";
import { useMessage } from "../../../store/modules/Message.ts";

/** Tells the user as soon as the safety check stops a file of the open conversation, and what can be done about it. */
export function useVerdicts(): void {
  const store = useMessage();
  function listed(messageId: MessageId) {
    const conversationId = store.currentConversationId;
    return conversationId ? message_cache.getMessage(getMsgUniqid({ conversationId, messageId })) : undefined;
  }

  useBus("downloadMessageCheckFileResult", (result) => {
    const message = typeof result === "string" ? listed(result) : undefined;
    if (message?.checkFileResultType) downloadMsg({ message });
  });
  useBus("sendMessageCheckFileResult", (id) => {
    const message = listed(id);
    if (message?.checkFileResultType) resendMsg({ message });
  });
}
