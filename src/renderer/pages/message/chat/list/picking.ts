/*
 * Keeps a range of picked messages as two message ids and derives the rest from them. Clicks set
 * the ends, picked computes the entries in between from the current list, and copy and look read
 * those. Storing ids and not places keeps the range right when older messages are loaded above it.
 * The copy listener sits on the document, so hasFocus decides whether a copy concerns this list.
 */
import { computed, onScopeDispose, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../../bridge/ids.ts";
import { messageIdOf } from "../../../../components/messages/list/geometry.ts";
import { withSpokenEmotions } from "../../../../lib/message/emotions.ts";
import { message_cache } from "../../../../lib/message/messageCache.ts";
import { quickLook } from "../../../../lib/message/opening.ts";
import { buildDragBlueContentForRealClipboard } from "../../../../lib/message/plainText.ts";
import { useMessage } from "../../../../store/modules/Message.ts";

/** A click picks a message, with Shift all from there to another. Copying takes their words. */
export function usePicking(hasFocus: () => boolean) {
  const store = useMessage();
  // The first is where the range began, the second the message clicked last. A single picked
  // message stands in both.
  const ends = shallowRef<readonly [MessageId, MessageId]>();
  watch(
    () => store.currentConversationId,
    () => {
      ends.value = undefined;
    },
  );

  const picked = computed(() => {
    const places = ends.value?.map((id) => store.currMessages.findIndex(({ messageId }) => messageId === id));
    // If either end has left the list, nothing counts as picked.
    if (!places || places.includes(-1)) return [];
    // The ends may be in either order: places 7 and 4 give slice(4, 8), which is messages 4 to 7.
    return store.currMessages.slice(Math.min(...places), Math.max(...places) + 1);
  });

  const hasSelectedText = () => getSelection()?.isCollapsed === false;

  function rowOfCard({ target }: MouseEvent) {
    // Only clicks on the card itself count; beside it, the result is undefined although the row
    // was hit.
    return (target instanceof Element && target.closest("[data-card]")?.closest("article")) || undefined;
  }

  /** The browser would select the text in between. */
  function pressed(event: MouseEvent): void {
    if (event.shiftKey && ends.value && rowOfCard(event)) event.preventDefault();
  }

  function clicked(event: MouseEvent): void {
    const row = rowOfCard(event);
    // A click that ends a text selection must not pick, and ticking boxes has its own handling. In
    // these cases, as beside a card, the picking is cleared.
    const id = row && !hasSelectedText() && !store.showMultiSelectCheckbox ? messageIdOf(row) : undefined;
    // The beginning stays through repeated Shift clicks: A, then Shift on C gives A to C, then
    // Shift on B gives A to B. Without an earlier click, Shift picks the one message.
    ends.value = id && [(event.shiftKey && ends.value?.[0]) || id, id];
  }

  function copy(event: ClipboardEvent): void {
    // Selected text takes precedence, and the browser copies it as usual.
    if (!hasFocus() || hasSelectedText()) return;
    const messages = picked.value.flatMap(({ uniqid }) => message_cache.getMessage(uniqid) ?? []);
    const [first, second] = messages;
    // Several messages are put together by the builder. A single one gives its original text,
    // unless it is network limited.
    const text = second
      ? buildDragBlueContentForRealClipboard(messages)
      : !first?.isNetworkLimited && first?.originalStr;
    // Leaves before preventDefault, so with nothing to copy the browser's own handling goes on.
    if (!text) return;
    event.clipboardData?.setData("text/plain", text);
    // By the markup a text box knows that the names of faces are faces.
    const markup = `<div style="white-space: pre-wrap">${withSpokenEmotions(first?.msgStr)}</div>`;
    // The markup is made from the first message alone, so it would be incomplete for several.
    if (!second) event.clipboardData?.setData("text/html", markup);
    // Without this the browser would ignore the data set above and copy its own selection.
    event.preventDefault();
  }
  document.addEventListener("copy", copy);
  // The document outlives the chat, so the listener has to be taken off by hand.
  onScopeDispose(() => document.removeEventListener("copy", copy));

  /** The one that is picked alone, without opening its file. */
  function look(): void {
    const [first, second] = picked.value;
    const message = first && !second && message_cache.getMessage(first.uniqid);
    if (message) quickLook(message);
  }

  // Given as a set, so that each row can look itself up without a search through the range.
  return { look, pickedIds: computed(() => new Set(picked.value.map(({ messageId }) => messageId))), pressed, clicked };
}
