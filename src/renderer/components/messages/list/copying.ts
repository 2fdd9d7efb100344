import { onScopeDispose } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { copiedMarkup } from "../../../lib/message/emotions.ts";
import { buildDragBlueContentForRealClipboard } from "../../../lib/message/plainText.ts";

/** Copying takes the words of the picked messages, unless some text is selected. */
export function useCopying(hasFocus: () => boolean, picked: () => readonly PageMessage[]): void {
  function copy(event: ClipboardEvent): void {
    if (!hasFocus() || getSelection()?.isCollapsed === false) return;
    const messages = picked();
    const [first, second] = messages;
    const text = second
      ? buildDragBlueContentForRealClipboard([...messages])
      : !first?.isNetworkLimited && first?.originalStr;
    if (!text) return;
    event.clipboardData?.setData("text/plain", text);
    if (!second) event.clipboardData?.setData("text/html", copiedMarkup(first?.msgStr));
    event.preventDefault();
  }
  document.addEventListener("copy", copy);
  onScopeDispose(() => document.removeEventListener("copy", copy));
}
