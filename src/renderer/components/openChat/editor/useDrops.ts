import { shallowRef, watch } from "vue";
import { piecesOfMarkup, piecesOfSpokenText } from "../../../lib/content/richText.ts";
import { type Dropped, droppedMessage } from "../../../store/dragging.ts";
import { cleanText } from "./clipboard.ts";
import { piecesOfDriveCard } from "./driveCards.ts";
import type { useAttachments } from "./useAttachments.ts";
import type { InsertSoon } from "./useInsertions.ts";
import { piecesOfWhole } from "./wholeMessages.ts";

/** Dropped on something else than the text box, which may not exist yet. */
const waiting = shallowRef<Dropped>();

/** For things dropped on a conversation or its messages. They are inserted as soon as the conversation is open. */
export function handToTextBox(dropped: Dropped): void {
  waiting.value = dropped;
}

/** Inserts what was dropped: a message of this client, otherwise files, otherwise text. */
export function useDrops(
  insertSoon: InsertSoon,
  { insertFiles }: ReturnType<typeof useAttachments>,
  focus: () => void,
) {
  function take({ draggingId, files, text, hasFaces, driveCard }: Dropped): void {
    if (draggingId) {
      insertSoon(async () => {
        const message = await droppedMessage(draggingId);
        return message ? piecesOfWhole(message) : [];
      });
    } else if (driveCard) {
      insertSoon(async () => {
        const pieces = await piecesOfDriveCard(driveCard);
        return pieces.length > 0 ? pieces : piecesOfMarkup(cleanText(text));
      });
    } else if (files.length > 0) insertFiles(files, { isQuiet: true });
    else insertSoon(() => (hasFaces ? piecesOfSpokenText : piecesOfMarkup)(cleanText(text)));
  }

  watch(
    waiting,
    (dropped) => {
      if (!dropped) return;
      waiting.value = undefined;
      take(dropped);
      focus();
    },
    { immediate: true, flush: "post" },
  );

  return take;
}
