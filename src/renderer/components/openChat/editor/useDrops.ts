import { shallowRef, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { piecesOfMarkup, piecesOfSpokenText } from "../../../lib/content/richText.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { type Dropped, droppedMessage, isOfTextBox, readDrop } from "../../../store/dragging.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { cleanText } from "./clipboard.ts";
import { piecesOfDriveCard } from "./driveCards.ts";
import type { useAttachments } from "./useAttachments.ts";
import type { InsertSoon } from "./useInsertions.ts";
import { piecesOfWhole } from "./wholeMessages.ts";

/** Dropped on something else than the text box, which may not exist yet. */
const waiting = shallowRef<{ dropped: Dropped; into?: ConversationId }>();

/**
 * For things dropped on a conversation or its messages. If another one is open by now, they are added to the draft.
 * `into`: the open conversation if left out.
 */
export function handToTextBox(dropped: Dropped, into?: ConversationId): void {
  waiting.value = { dropped, into };
}

/**
 * Lets a place beside the text box take what is dropped there. What comes out of the text box itself is not taken, and
 * nothing while `canTake` says no.
 */
export function dropsBeside(canTake = () => true) {
  const takes = (event: DragEvent) => canTake() && !isOfTextBox(event);
  return {
    dragover(event: DragEvent) {
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = takes(event) ? "copy" : "none";
    },
    drop(event: DragEvent) {
      if (takes(event)) handToTextBox(readDrop(event));
    },
  };
}

/** Inserts what was dropped: a message of this client, otherwise files, otherwise text. */
export function useDrops(insertSoon: InsertSoon, { readFiles }: ReturnType<typeof useAttachments>, focus: () => void) {
  const store = useMessage();

  function take({ draggingId, files, text, hasFaces, driveCard }: Dropped, into?: ConversationId): void {
    const conversation = into ? conversation_cache.peekConv(into) : store.currentConversation;
    if (draggingId) {
      insertSoon(async () => {
        const message = await droppedMessage(draggingId);
        return message ? piecesOfWhole(message) : [];
      }, into);
    } else if (driveCard) {
      insertSoon(async () => {
        const pieces = await piecesOfDriveCard(driveCard);
        return pieces.length > 0 ? pieces : piecesOfMarkup(cleanText(text));
      }, into);
    } else if (files.length > 0) insertSoon(() => readFiles(files, conversation, { isQuiet: true }), into);
    else insertSoon(() => (hasFaces ? piecesOfSpokenText : piecesOfMarkup)(cleanText(text)), into);
  }

  watch(
    waiting,
    (given) => {
      if (!given) return;
      waiting.value = undefined;
      take(given.dropped, given.into);
      if (!given.into || given.into === store.currentConversationId) focus();
    },
    { immediate: true, flush: "post" },
  );

  return take;
}
