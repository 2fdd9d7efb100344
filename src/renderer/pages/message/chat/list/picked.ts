/*
 * Connects the shared picking of rows with the open chat. Picked row ids are turned back into
 * store entries and from there into cached messages, which copying, quick look and dragging use.
 * While boxes are shown, whatever is picked is ticked in the store instead. A change of
 * conversation clears the picking.
 */
import { computed, type Ref, watch } from "vue";
import type { MessageId } from "../../../../../bridge/ids.ts";
import { useCopying } from "../../../../components/messages/list/copying.ts";
import { messageIdOf, rowIdOf } from "../../../../components/messages/list/geometry.ts";
import { usePickedMenu } from "../../../../components/messages/list/pickedMenu.ts";
import { usePicking } from "../../../../components/messages/list/picking.ts";
import { Scene } from "../../../../components/messages/menu/messageMenu.ts";
import { message_cache } from "../../../../lib/message/messageCache.ts";
import { quickLook } from "../../../../lib/message/opening.ts";
import { dragMessages } from "../../../../store/dragging.ts";
import { useMessage } from "../../../../store/modules/Message.ts";

/** The messages of the open chat that the pointer has picked. With a box at each message it ticks them. */
export function usePicked(view: Readonly<Ref<HTMLElement | null>>, leadTo: (messageId: MessageId) => Promise<unknown>) {
  const store = useMessage();
  // Picking works with row ids, the store with message ids; rowIdOf and messageIdOf translate
  // between the two.
  const ids = computed(() => store.currMessages.map(({ messageId }) => rowIdOf(messageId)));
  const isTicking = () => store.showMultiSelectCheckbox;
  const { picked, pressed, clicked, pointed, handOver, clear } = usePicking({
    view: () => view.value,
    ids: () => ids.value,
    isTicking,
    // Outside ticking nothing more happens, and the rows simply stay picked.
    chosen: () => isTicking() && tick(),
  });

  // Filtering the store's list gives list order, whatever order the rows were picked in.
  const pickedEntries = () => store.currMessages.filter(({ messageId }) => picked.value.has(rowIdOf(messageId)));
  // An entry whose message is not in the cache is left out, so this can be shorter than the picked
  // set.
  const messages = () => pickedEntries().flatMap(({ uniqid }) => message_cache.getMessage(uniqid) ?? []);

  // The ticks are set before handOver, because pickedEntries still needs the picked rows.
  function tick(): void {
    for (const entry of pickedEntries()) store.setMessageItemChecked(entry, true);
    handOver();
  }
  // Turning the boxes on carries over what was already picked; turning them off clears the
  // picking.
  watch(isTicking, (isOn) => (isOn ? tick() : clear()));
  watch(() => store.currentConversationId, clear);

  // Copying applies only while the focus is within the list.
  useCopying(() => view.value?.contains(document.activeElement) ?? false, messages);

  /** The one that is picked alone, without opening its file. */
  function look(): void {
    const [first, second] = messages();
    // A second message means that several are picked, and then nothing opens.
    if (first && !second) quickLook(first);
  }

  const menuWanted = usePickedMenu({
    ...{ view: () => view.value, picked, pointed, scene: Scene.message },
    leadTo: (id) => leadTo(messageIdOf({ id })),
  });

  /** Whoever drags one of several drags all of them. */
  function dragged(event: DragEvent): void {
    const row = event.target instanceof Element && event.target.closest("article");
    // With one picked row, or from a row outside the picked ones, the event is left as it is.
    if (row && picked.value.size > 1 && picked.value.has(row.id)) dragMessages(event, messages());
  }

  return { picked, look, pressed, clicked, menuWanted, dragged };
}
