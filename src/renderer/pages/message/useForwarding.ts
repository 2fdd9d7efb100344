import { useWindowMessages } from "../../lib/listening.ts";
import { chooseChats } from "../../store/chatChoice.ts";
import { forwardTo, sendLink, sendLogs } from "../../store/forwarding.ts";

/** Forwards messages for other windows, which may close before the messages have arrived. */
export function useForwarding(): void {
  useWindowMessages({
    webViewSendMessage: sendLink,
    forwordMessageWithItems: forwardTo,
    sendLogMessage: sendLogs,
    sendLogMessage_showChatListPicker: async (path) =>
      sendLogs(await chooseChats({ option: { filterDismissedGroup: true } }), path),
  });
}
