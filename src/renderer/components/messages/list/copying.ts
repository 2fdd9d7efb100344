/*
 * Listens to the copy event of the whole document, so every list in use hears it and `hasFocus`
 * decides which one answers. A single message with a file is copied as that file, and everything
 * else goes to the clipboard through the event.
 */
import { onScopeDispose } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { hasFile } from "../../../lib/message/files.ts";
import { putOnClipboard } from "../../../store/copying.ts";
import { copyMsgFile } from "../../../store/fileActions.ts";

/** Copies the picked messages, unless text is selected. */
export function useCopying(
  hasFocus: () => boolean,
  picked: () => readonly PageMessage[],
  source?: MessageSource,
): void {
  function copy(event: ClipboardEvent): void {
    // Returning early leaves the event alone, so the browser copies the selected text itself.
    if (!hasFocus() || getSelection()?.isCollapsed === false) return;
    const messages = picked();
    const [first, second] = messages;
    if (first && !second && hasFile(first)) copyMsgFile({ message: first, source });
    else putOnClipboard(event, messages);
  }
  document.addEventListener("copy", copy);
  // The listener sits on the document and would outlive the list, so it goes with the scope in
  // which `useCopying` was called.
  onScopeDispose(() => document.removeEventListener("copy", copy));
}
