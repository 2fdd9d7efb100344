/*
 * Works out which conversation row lies under dragged content, and on a drop opens that
 * conversation and hands the content over. `over` runs on each dragenter and dragover and leaves
 * its answer in `litId`; `left` clears it outside the zone. `dropped` relies on that last answer
 * instead of looking for the row again.
 */
import { ref } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { handToTextBox } from "../../../components/openChat/editor/useDrops.ts";
import { isCanSendMsgConversation } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { isOfTextBox, readDrop } from "../../../store/dragging.ts";
import { isFolder } from "../../../store/switching/folders.ts";
import { openConversation } from "../../../store/switching/opening.ts";

/** Content that is dropped on a conversation opens it, and is put into its text box. */
export function useRowDrops() {
  const litId = ref<ConversationId>();

  function takerAt({ target }: DragEvent): ConversationId | undefined {
    // The element id of a row doubles as its conversation id. Outside a row, or over a folder, the
    // result is undefined.
    const row = target instanceof Element && target.closest(".qz_dropzone_chat_list_item");
    const conversation = row && conversation_cache.peekConv(row.id as ConversationId);
    const takes = conversation && !isFolder(conversation) && isCanSendMsgConversation(conversation);
    return takes ? conversation.conversationId : undefined;
  }

  function over(event: DragEvent): void {
    // Browsers refuse a drop where dragover was not cancelled; the effect "none" below refuses it
    // again where no row takes it.
    event.preventDefault();
    litId.value = isOfTextBox(event) ? undefined : takerAt(event);
    if (event.dataTransfer) event.dataTransfer.dropEffect = litId.value ? "copy" : "none";
  }

  function left({ currentTarget, relatedTarget }: DragEvent): void {
    // dragleave also fires between elements inside the zone, so the light goes out only when the
    // newly entered element is not within it. Outside the window that element is null, which
    // counts as outside.
    if (!(currentTarget as Element).contains(relatedTarget as Element | null)) litId.value = undefined;
  }

  async function dropped(event: DragEvent): Promise<void> {
    // Read before the wait: the browser lets dropped data be read only while the event is being
    // handled.
    const [id, given] = [litId.value, readDrop(event)];
    litId.value = undefined;
    if (!id) return;
    await openConversation(id);
    handToTextBox(given, id);
  }

  return { litId, zone: { dragenter: over, dragover: over, dragleave: left, drop: dropped } };
}
