import { ref } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { Point } from "../../../../bridge/geometry.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { showMenu } from "../../../lib/contextMenu.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import type { ConversationEntry } from "../../../store/modules/message/state.ts";
import { rowMenu } from "./rowMenu.ts";

/** A row is marked as long as its menu is open. */
export function useRowMenu(handOver: (group: ConversationRecord) => void = () => {}) {
  const markedId = ref<ConversationId>();

  async function openMenu({ conversationId }: ConversationEntry, at?: Point): Promise<void> {
    const conversation = conversation_cache.getConv(conversationId);
    if (!conversation) return;
    const items = await rowMenu(conversation, handOver);
    markedId.value = conversationId;
    const closeCallback = () => {
      if (markedId.value === conversationId) markedId.value = undefined;
    };
    showMenu(items, { ...at, closeCallback });
  }

  return { markedId, openMenu };
}
