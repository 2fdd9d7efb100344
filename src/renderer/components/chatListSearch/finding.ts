/*
 * Supplies the search of the conversation list with its two kinds of search, everywhere or among
 * applications only. Both answer in the same shape and carry the keyword, by which the caller can
 * tell whether an answer still fits what is typed.
 */
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import { getConvName } from "../../lib/conversation/conversationNames.ts";
import { loadKeySearch } from "../../lib/conversation/peopleKeys.ts";
import { isGroupConversation, isSingleConversation, isWorkbenAppConversation } from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { searchWorkbench } from "../../lib/search/apps.ts";
import { chatSearch, type FoundEverywhere } from "../../lib/search/everywhere.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";

export async function findEverywhere(keyword: string): Promise<FoundEverywhere> {
  return chatSearch(keyword, { appMap: useWorkbench().appMap, own: await helpersNamed(keyword) });
}

export async function findApps(keyword: string): Promise<FoundEverywhere> {
  const found = await searchWorkbench(keyword, useWorkbench().appMap);
  // The empty parts complete the shape of a search everywhere. What was found is spread last, so
  // it replaces them where both have a field.
  return { keyword, users: [], conversations: [], matchedMembers: {}, moreUsers: async () => [], ...found };
}

/**
 * The client's own conversations, such as the file assistant, are named in its language, so the engine cannot find
 * them.
 */
async function helpersNamed(keyword: string): Promise<ConversationInRow[]> {
  // Awaited first, because the filter below needs a test that answers at once.
  const isCalled = await loadKeySearch();
  // Conversations that the cache does not hold are dropped, since their names cannot be compared.
  return useMessage()
    .conversations.filter((entry) => !isGroupConversation(entry) && !isSingleConversation(entry))
    .filter(({ conversationId: id }) => !isWorkbenAppConversation(id))
    .flatMap(({ conversationId }) => conversation_cache.peekConv(conversationId) ?? [])
    .filter((conversation) => isCalled(getConvName(conversation), keyword));
}
