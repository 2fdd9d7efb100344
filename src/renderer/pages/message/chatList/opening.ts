/*
 * Carries out a click on a row: the external folder is entered, while any other row becomes the
 * current conversation and then has its unread marks cleared. closeExternalFolder is the way back
 * out of the folder.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import { isOutterConv } from "../../../lib/conversation/rules.ts";
import { needClearAllRedPoint } from "../../../lib/conversation/unread.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { ipcClearConversationUnreadCountByConversationId } from "../../../lib/messageTool/conversations.ts";
import { enterExternalFolder, leaveExternalFolder } from "../../../store/externalFolder.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { ConversationEntry } from "../../../store/modules/message/state.ts";

/** What a click on a row does. */
export function openEntry(entry: ConversationEntry): void {
  if (isOutterConv(entry)) openExternalFolder();
  else openConversation(entry);
}

async function openConversation({ conversationId }: ConversationEntry): Promise<void> {
  const store = useMessage();
  await store.setCurrConversation(conversationId);
  // Fetched after the switch, so the counts checked below are not those of the clicked entry,
  // which may be older.
  const conversation = conversation_cache.getConv(conversationId);
  // During the wait the user may have opened another chat or left the window. The marks then stay,
  // as the messages may not have been seen.
  if (!conversation || !store.winIsFocused || store.currentConversationId !== conversationId) return;
  if (conversation.unreadCount > 0) ipcClearConversationUnreadCountByConversationId(conversationId);
  if (needClearAllRedPoint(conversation)) request("conversation/clearConfirmInviteMessageCount", { conversationId });
}

function openExternalFolder(): void {
  // Passed as a callback here, whereas closeExternalFolder calls it itself before leaving.
  enterExternalFolder("chat", useMessage().CLEAR_CURRENTINFO);
}

export function closeExternalFolder(): void {
  useMessage().CLEAR_CURRENTINFO();
  leaveExternalFolder("chat");
}
