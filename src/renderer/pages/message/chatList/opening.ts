import { request } from "../../../../bridge/ipcBridge.ts";
import { EXTERNAL_FOLDER, isOutterConv } from "../../../lib/conversation/rules.ts";
import { needClearAllRedPoint } from "../../../lib/conversation/unread.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { ipcClearConversationUnreadCountByConversationId } from "../../../lib/messageTool/conversations.ts";
import { ACTION, CODE } from "../../../lib/permission/constant.ts";
import { $permission } from "../../../lib/permission/permission.ts";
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
  const conversation = conversation_cache.getConv(conversationId);
  if (!conversation || !store.winIsFocused || store.currentConversationId !== conversationId) return;
  if (conversation.unreadCount > 0) ipcClearConversationUnreadCountByConversationId(conversationId);
  if (needClearAllRedPoint(conversation)) request("conversation/clearConfirmInviteMessageCount", { conversationId });
}

/** The permission's check explains a refusal itself. */
function openExternalFolder(): void {
  $permission.checkPermission({ action: ACTION.externalConv }, ({ code }) => {
    if (code !== CODE.success) return;
    const store = useMessage();
    if (store.outerconvs.length === 0) store.fetchOuterConversations();
    store.SET_CURRENT_LEVEL(["chat", 1]);
    store.CLEAR_CURRENTINFO();
  });
}

export function leaveExternalFolder(): void {
  const store = useMessage();
  store.CLEAR_CURRENTINFO();
  store.SET_CURRENT_LEVEL(["chat", 0]);
  store.clearFolderConvRedTips(conversation_cache.getConv(EXTERNAL_FOLDER));
}
