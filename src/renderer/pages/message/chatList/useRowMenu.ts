/*
 * Opens a context menu for a conversation row and remembers two things about it. `markedId` says
 * which row is highlighted and is emptied when the menu closes. `concerned` stays, so that `title`
 * can still name the conversation to an action that asks later.
 */
import { ref, shallowRef } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { Point } from "../../../../bridge/geometry.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { useTitle } from "../../../components/conversationTitle/useTitle.ts";
import { showMenu } from "../../../lib/contextMenu.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import type { ConversationEntry } from "../../../store/modules/message/state.ts";
import { rowMenu } from "./rowMenu.ts";

/** Opens the menu of a row, which is highlighted meanwhile. */
export function useRowMenu(handOver: (group: ConversationRecord) => void = () => {}) {
  const markedId = ref<ConversationId>();
  /** Kept after the menu has closed, for questions about the chosen action. */
  const concerned = shallowRef<ConversationRecord>();
  const { title } = useTitle(() => concerned.value);

  function openMenu({ conversationId }: ConversationEntry, at?: Point): void {
    const conversation = conversation_cache.getConv(conversationId);
    // A row whose conversation is not in the cache gets no menu and no highlight.
    if (!conversation) return;
    concerned.value = conversation;
    markedId.value = conversationId;
    const closeCallback = () => {
      // If the menu of row B opens before that of row A reports its closing, the mark is already
      // B's and must stay.
      if (markedId.value === conversationId) markedId.value = undefined;
    };
    showMenu(rowMenu(conversation, { handOver, nameIt: () => title.value }), { ...at, closeCallback });
  }

  return { markedId, openMenu };
}
