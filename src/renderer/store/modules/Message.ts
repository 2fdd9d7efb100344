import { defineStore } from "pinia";
import { shallowReactive, toRefs } from "vue";
import type { AnyPush } from "../../../bridge/native.ts";
import { attentionMutations } from "./message/attention.ts";
import { emotionMutations } from "./message/emotions.ts";
import { followPushes } from "./message/following.ts";
import { groupActions } from "./message/groups.ts";
import { listMutations } from "./message/lists.ts";
import { loadingActions } from "./message/loading.ts";
import { messageActions } from "./message/messages.ts";
import { openedConversation } from "./message/opened.ts";
import { passingOnActions } from "./message/passingOn.ts";
import { conversationPushes } from "./message/pushes.ts";
import { sessionActions } from "./message/session.ts";
import { listViews, startState } from "./message/state.ts";

/** The conversations: light entries in three lists, and their full records in the cache beside the store. */
export const useMessage = defineStore("Message", () => {
  const state = shallowReactive(startState());
  const pushes = conversationPushes();
  const lists = listMutations(state);
  const loading = loadingActions(state, lists, pushes);
  const opened = openedConversation(state, lists, loading);
  const following = followPushes(state, lists, loading, pushes);
  const messages = messageActions(state, lists);
  const groups = groupActions(lists, loading, opened);
  return {
    ...toRefs(state),
    ...listViews(state),
    ...lists,
    ...loading,
    ...opened,
    ...groups,
    ...following,
    ...messages,
    ...passingOnActions({ ...opened, ...groups, ...messages, openId: () => state.currentConversationId }),
    ...sessionActions(state, pushes),
    ...attentionMutations(state),
    ...emotionMutations(state),
    handleConversationPush(push: AnyPush): void {
      following.handleConversationPush(push);
      messages.handleMessagePush(push);
    },
  };
});
