/*
 * Opens conversations and the folder of external ones, and keeps the list beside them in step.
 * Every opening runs inside `leadToChat`, which holds what the person types meanwhile, and has to
 * ask after each wait whether the choice still stands. Opening or closing the folder gives up a
 * pending choice first.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { takeBackUnreadMark } from "../../lib/conversation/requests.ts";
import { isExternalConv, isMeetingConversation, isOutterConv } from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { Event } from "../../lib/event.ts";
import { ACTION, CODE } from "../../lib/permission/constant.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { OpenSource, reportEnterApp } from "../appReports.ts";
import { enterExternalFolder, leaveExternalFolder } from "../externalFolder.ts";
import { useMessage } from "../modules/Message.ts";
import type { ConversationEntry } from "../modules/message/state.ts";
import { aimAt, leadToChat, stopWaiting } from "./writingAhead.ts";

/** Handles a click on a row of the list of conversations. */
export function openEntry(entry: ConversationEntry): void {
  stopWaiting();
  if (isOutterConv(entry)) openExternalFolder();
  else openConversation(entry.conversationId);
}

/** Answers whether the conversation is open. If not, the person has been told why, and the one before stays open. */
export function openConversation(id: ConversationId, from: OpenSource = OpenSource.message): Promise<boolean> {
  return leadToChat(async (isWanted, opening) => {
    const store = useMessage();
    // The open conversation is not loaded again, only the click is announced.
    if (id === store.currentConversationId) {
      if (!aimAt(id, opening)) return false;
      Event.$emit("currConversationClick");
    } else {
      const conversation = conversation_cache.peekConv(id) ?? (await store.refreshConversationById(id));
      // The order matters: a choice given up meanwhile leads to no permission check, and `aimAt`
      // comes last because it also puts the text of an outdated choice into that conversation's
      // draft.
      if (!conversation || !isWanted() || !(await isAllowed(conversation)) || !aimAt(id, opening)) return false;
      showListOf(conversation);
      store.savePreconvId(id); // another tab may be in sight, and this page opens the noted one when it is shown again
      await store.setCurrConversation(id);
      // Another conversation may have become the current one during the wait.
      if (store.currentConversationId !== id) return false;
      reportEnterApp(conversation, from);
    }
    if (conversation_cache.peekConv(id)?.markUnRead) takeBackUnreadMark(id);
    return true;
  });
}

async function isAllowed(conversation: ConversationRecord): Promise<boolean> {
  // A meeting is checked as a meeting even if it is external too.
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
  // Nothing to do if the right list is shown: an external conversation at level 1, or an internal
  // one at any other level.
  if (isExternal === (store.currentLevel.chat === 1)) return;
  if (isExternal) {
    store.fetchOuterConversations();
    store.SET_CURRENT_LEVEL(["chat", 1]);
  } else {
    leaveExternalFolder("chat");
  }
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
