import { toRaw } from "vue";
import type { ConversationId } from "../../bridge/ids.ts";
import { conversation_cache } from "../lib/conversationCache.ts";
import { createTemplateConversation } from "../lib/templateConversation.ts";
import { type ConversationEntry, listNames } from "./modules/message/state.ts";
import type { RootState } from "./rootState.ts";

// Entries of conversations make up nearly all of a busy person's state. They are left out, because they can be made
// again from the records that are handed over too.

export const withListsOfIds = (state: RootState) =>
  withLists(state, (entries: ConversationEntry[]) => entries.map(({ conversationId }) => conversationId));

/** Needs the conversations' records in the cache. */
export const withListsOfEntries = (state: RootState) =>
  withLists(state, (ids: ConversationId[]) =>
    ids.flatMap((id) => {
      const record = conversation_cache.peekConv(id);
      return record ? createTemplateConversation(record) : [];
    }),
  );

function withLists<Item>(state: RootState, change: (list: Item[]) => unknown[]): RootState {
  const modules: Record<string, Record<string, Item[]>> = state;
  const { Message } = modules;
  if (!Message) return state;
  const lists = listNames.map((name) => [name, change(toRaw(Message[name] ?? []))]);
  return { ...state, Message: { ...Message, ...Object.fromEntries(lists) } };
}
