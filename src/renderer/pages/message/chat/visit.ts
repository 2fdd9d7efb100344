/*
 * Sends the requests that go with a visit once a conversation has stayed open for 300 ms. A change
 * of the id cancels the timer before it, so stepping through chats 100 ms apart reaches visit just
 * for the one where the user stops.
 */
import { watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { getUserIdFromSingleConv } from "../../../lib/conversation/conversationNames.ts";
import { isGroupConversation, isSingleConversation } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useUser } from "../../../store/modules/User.ts";

/** Conversations that are only passed by keys cause no requests. */
const STAYS_AFTER_MS = 300;

/** When a conversation is opened, updates the records of its people and counts a contact with them. */
export function useVisit(openedId: () => ConversationId | undefined): void {
  watch(openedId, (id, _, onCleanup) => {
    const timer = id && setTimeout(() => visit(id), STAYS_AFTER_MS);
    // Runs before the next change and when the watcher stops. Without an id there is no timer, and
    // clearTimeout ignores that.
    onCleanup(() => clearTimeout(timer));
  });
}

function visit(conversationId: ConversationId): void {
  const conversation = conversation_cache.peekConv(conversationId);
  const me = useUser().currUserInfo.userId;
  // Both are looked up when the timer fires, and without either of them nothing is requested.
  if (!conversation || !me) return;
  if (isGroupConversation(conversation)) request("conversation/checkConversationLeaveMember", { conversationId });
  // False for anything but a single chat, which ends the visit after the group's request.
  const userId = isSingleConversation(conversation) && getUserIdFromSingleConv(conversation, me);
  if (!userId) return;
  request("conversation/AddUserFreqByConversation", { userId, sourceType: 0 });
  userPool.getByUserId(userId, { isForceIpcGet: true, isQueryUserInfo: true, source: "kCHAT" });
}
