import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcClearConversationUnreadCountByConversationId } from "../../lib/conversation/requests.ts";
import { isAppFolderConv, isExternalConv, isMeetingConversation, isOutterConv } from "../../lib/conversation/rules.ts";
import { needClearAllRedPoint } from "../../lib/conversation/unread.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { Event } from "../../lib/event.ts";
import { ACTION, CODE } from "../../lib/permission/constant.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { OpenSource, reportEnterApp } from "../appReports.ts";
import { enterExternalFolder, leaveExternalFolder } from "../externalFolder.ts";
import { useMessage } from "../modules/Message.ts";
import type { ConversationEntry } from "../modules/message/state.ts";
import { leadToChat, stopWaiting } from "./writingAhead.ts";

/** What a click on a row does. */
export function openEntry(entry: ConversationEntry): void {
  stopWaiting();
  if (isOutterConv(entry)) openExternalFolder();
  else openConversation(entry.conversationId);
}

/** Whether it is open then. A refusal has been explained, and has changed nothing. */
export function openConversation(id: ConversationId, from: OpenSource = OpenSource.message): Promise<boolean> {
  return leadToChat(async (isWanted) => {
    const store = useMessage();
    if (id === store.currentConversationId) {
      Event.$emit("currConversationClick");
    } else {
      const conversation = conversation_cache.peekConv(id) ?? (await store.refreshConversationById(id));
      if (!conversation || !(await isAllowed(conversation)) || !isWanted()) return false;
      showListOf(conversation);
      await store.setCurrConversation(id);
      if (store.currentConversationId !== id) return false;
      reportEnterApp(conversation, from);
    }
    clearMarks(id);
    return true;
  });
}

async function isAllowed(conversation: ConversationRecord): Promise<boolean> {
  const isMeeting = isMeetingConversation(conversation.conversationId);
  if (!isMeeting && !isExternalConv(conversation)) return true;
  const action = isMeeting ? ACTION.meeting : ACTION.externalConv;
  return new Promise((resolve) =>
    $permission.checkPermission({ action }, ({ code }) => resolve(code === CODE.success)),
  );
}

function showListOf(conversation: ConversationRecord): void {
  const store = useMessage();
  const isExternal = isExternalConv(conversation);
  if (isExternal === (store.currentLevel.chat === 1)) return;
  if (isExternal) {
    store.fetchOuterConversations();
    store.SET_CURRENT_LEVEL(["chat", 1]);
  } else {
    leaveExternalFolder("chat");
  }
}

/** The mark that somebody has set by hand, and those of a folder. Messages count as read when they are shown. */
function clearMarks(conversationId: ConversationId): void {
  const conversation = conversation_cache.peekConv(conversationId);
  if (!conversation || !(conversation.markUnRead || isAppFolderConv(conversation))) return;
  if (conversation.unreadCount > 0) ipcClearConversationUnreadCountByConversationId(conversationId);
  if (needClearAllRedPoint(conversation)) request("conversation/clearConfirmInviteMessageCount", { conversationId });
}

export function openExternalFolder(): void {
  stopWaiting();
  enterExternalFolder("chat", useMessage().CLEAR_CURRENTINFO);
}

export function closeExternalFolder(): void {
  stopWaiting();
  useMessage().CLEAR_CURRENTINFO();
  leaveExternalFolder("chat");
}
