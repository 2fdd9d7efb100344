import type { OutgoingLink } from "../../../bridge/commands/message.ts";
import { ipcGetCurrentWinId, ipcSend } from "../../../bridge/pageHelpers.ts";
import { chooseChats } from "../../store/chatChoice.ts";

/** Answers false when no chat was chosen. The link is read before that, because the page may go on meanwhile. */
export async function sendToChats(link: Promise<OutgoingLink>): Promise<boolean> {
  const chats = await chooseChats({ option: { filterDismissedGroup: true } });
  if (chats.length === 0) return false;
  const targets = chats.map(({ conversationId }) => ({ conversationId }));
  ipcSend("webViewSendMessage", targets, await link, await ipcGetCurrentWinId());
  return true;
}
