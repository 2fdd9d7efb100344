import type { ChatTarget } from "../../../bridge/relayedMessages.ts";
import { useWindowMessages } from "../../lib/listening.ts";
import { chooseChats } from "../../store/chatChoice.ts";
import { forwardTo, sendLink } from "../../store/forwarding.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** Forwards messages for other windows, which may close before the messages have arrived. */
export function useForwarding(): void {
  const sendLog = (items: ChatTarget[], path: string) => useMessage().sendLogMessage({ items, path });

  useWindowMessages({
    webViewSendMessage: sendLink,
    forwordMessageWithItems: forwardTo,
    sendLogMessage: sendLog,
    sendLogMessage_showChatListPicker: async (path) =>
      sendLog([...(await chooseChats({ option: { filterDismissedGroup: true } }))], path),
  });
}
