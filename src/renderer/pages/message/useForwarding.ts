import { useWindowMessages } from "../../lib/listening.ts";
import { chooseChats } from "../../store/chatChoice.ts";
import { saveFetched } from "../../store/fileActions.ts";
import { forwardTo, sendLink, sendLogs } from "../../store/forwarding.ts";

/** Forwards messages and saves files for other windows, which may close before that is done. */
export function useForwarding(): void {
  useWindowMessages({
    saveFile: saveFetched,
    webViewSendMessage: sendLink,
    forwordMessageWithItems: forwardTo,
    sendLogMessage: sendLogs,
    sendLogMessage_showChatListPicker: async (path) =>
      sendLogs(await chooseChats({ option: { filterDismissedGroup: true } }), path),
  });
}
