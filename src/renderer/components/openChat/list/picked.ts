/*
 * Links pointer picking to the message store: listed messages supply the row ids, and picked row
 * ids are mapped back to store entries. With check boxes shown, a choice becomes ticks in the
 * store. Without them nothing is ticked, but picks still held when the boxes appear are ticked
 * then.
 */
import { computed, type Ref, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { messageIdOf, rowIdOf } from "../../messages/list/geometry.ts";
import { usePickedMessages } from "../../messages/list/pickedMessages.ts";
import { Scene } from "../../messages/menu/messageMenu.ts";

/**
 * The messages of the open conversation that are picked with the pointer. While check boxes are shown, picking ticks
 * them.
 */
export function usePicked(view: Readonly<Ref<HTMLElement | null>>, leadTo: (messageId: MessageId) => Promise<unknown>) {
  const store = useMessage();
  const ids = computed(() => store.currMessages.map(({ messageId }) => rowIdOf(messageId)));
  const isTicking = () => store.showMultiSelectCheckbox;
  // Filtering the list gives list order, not picking order, and drops ids whose rows are no longer
  // listed.
  const entriesOf = (rowIds: ReadonlySet<string>) =>
    store.currMessages.filter(({ messageId }) => rowIds.has(rowIdOf(messageId)));
  const { picked, handOver, clear, ...list } = usePickedMessages({
    view: () => view.value,
    ids: () => ids.value,
    // Messages that the cache does not hold are left out.
    messagesOf: (rowIds) => entriesOf(rowIds).flatMap(({ uniqid }) => message_cache.getMessage(uniqid) ?? []),
    isTicking,
    chosen: () => isTicking() && tick(),
    scene: Scene.message,
    leadTo: (id) => leadTo(messageIdOf({ id })),
  });

  function tick(): void {
    // Only sets ticks, so picking a ticked message again does not untick it.
    for (const entry of entriesOf(picked.value)) store.setMessageItemChecked(entry, true);
    handOver();
  }
  watch(isTicking, (isOn) => (isOn ? tick() : clear()));
  watch(() => store.currentConversationId, clear);

  return { picked, ...list };
}
