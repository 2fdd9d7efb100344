/*
 * Puts the message store together from parts that work on one shared state. The lists are built
 * first, loading needs them, and opening a conversation needs both, so each part is handed the
 * earlier ones it uses. Pages get the parts' views and actions as one flat store, while pushes
 * come in through handlePush, which offers them to the handlers in turn.
 */
import { defineStore } from "pinia";
import { shallowReactive, toRefs } from "vue";
import type { AnyPush } from "../../../bridge/native.ts";
import { attentionMutations } from "./message/attention.ts";
import { emotionMutations } from "./message/emotions.ts";
import { groupActions } from "./message/groups.ts";
import { listPushes } from "./message/listPushes.ts";
import { listMutations } from "./message/lists.ts";
import { loadingActions } from "./message/loading.ts";
import { messageActions } from "./message/messages.ts";
import { openedConversation } from "./message/opened.ts";
import { passingOnActions } from "./message/passingOn.ts";
import { createPushOrder } from "./message/pushOrder.ts";
import { sessionActions } from "./message/session.ts";
import { listViews, startState } from "./message/state.ts";

/** The conversations in their three lists, and the messages of the open one. Full records lie in caches beside it. */
export const useMessage = defineStore("Message", () => {
  // Replacing a field is noticed, but a change inside a plain object or array held in it is not.
  const state = shallowReactive(startState());
  // One instance is shared by loading, the list pushes and the session.
  const pushes = createPushOrder();
  const lists = listMutations(state);
  const loading = loadingActions(state, lists, pushes);
  const opened = openedConversation(state, lists, loading);
  const { handleListPush, ...lastMessages } = listPushes(state, lists, loading, pushes);
  // Taken out by name so that the rest does not carry them into the store; forgetTransfers goes to
  // the session actions instead.
  const {
    handleChatPush,
    handleSelectionPush,
    handleUpdatePush,
    handleTransferPush,
    handleFavouritePush,
    forgetTransfers,
    noteAccepted,
    ...messages
  } = messageActions(state, lists);
  const groups = groupActions(lists, loading, opened);
  return {
    ...toRefs(state),
    ...listViews(state),
    ...lists,
    ...loading,
    ...opened,
    ...groups,
    ...lastMessages,
    ...messages,
    ...passingOnActions(),
    ...sessionActions(state, pushes, forgetTransfers),
    ...attentionMutations(state),
    ...emotionMutations(state),
    /** Every push enters the store here, once in each window. */
    handlePush(push: AnyPush): void {
      // Each handler gets the push whatever its event, and one that throws keeps the later ones
      // from running.
      handleListPush(push);
      handleChatPush(push);
      handleSelectionPush(push);
      if (push.eventName === "message/sending") noteAccepted(push.eventData.messages);
      if (push.eventName === "message/readRecieptModeChanged") {
        state.isReadReceiptMode = push.eventData.kReadReceiptMode;
      }
      handleUpdatePush(push);
      handleTransferPush(push);
      handleFavouritePush(push);
    },
  };
});
