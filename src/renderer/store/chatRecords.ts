import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId } from "../../bridge/ids.ts";
import { ipcGetConversationById } from "../lib/conversation/requests.ts";
import { conversation_cache } from "../lib/conversationCache.ts";

/** The record of a conversation, also when no list of this page holds it. */
export const recordOfChat = async (id: ConversationId): Promise<ConversationRecord | undefined> =>
  conversation_cache.getConv(id) ?? (await ipcGetConversationById(id));
