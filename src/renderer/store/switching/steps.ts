import { nextTick } from "vue";
import type { ConversationId } from "../../../bridge/ids.ts";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { setConversationVisibleMsg } from "../../lib/conversation/places.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { Event } from "../../lib/event.ts";
import { useMessage } from "../modules/Message.ts";
import type { ConversationEntry, ConversationList } from "../modules/message/state.ts";
import { isFolder } from "./folders.ts";
import { openEntry } from "./opening.ts";
import { firstUnread, roundFrom } from "./unreadOrder.ts";

// Moving from one conversation to the next by keys.

function shownList(): ConversationList {
  const store = useMessage();
  return store.currentLevel.chat === 1 ? store.outerconvs : store.conversations;
}

function placeIn(entries: ConversationList): number {
  const open = useMessage().currentConversationId;
  return entries.findIndex(({ conversationId }) => conversationId === open);
}

/** For whoever follows a notice or asks for what is new: in that chat they may have scrolled up, and would not see it. */
export function showNews(id: ConversationId): void {
  if (!conversation_cache.peekConv(id)?.unreadCount) return;
  if (id === useMessage().currentConversationId) Event.$emit("showNewest");
  else setConversationVisibleMsg(id, undefined); // it opens at its newest messages
}

export async function showRow(id: ConversationId): Promise<void> {
  await nextTick(); // the row may be in a list that is shown only now
  Event.$emit("scrollToConv", id);
}

/** The list has the keys after the start. Whoever uses these shortcuts there writes next, like everywhere else. */
function leaveList(): void {
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement && activeElement.matches("[role=listbox]")) activeElement.blur();
}

function stepTo(entry: ConversationEntry | undefined): void {
  if (!entry) return;
  if (!isFolder(entry)) leaveList();
  showRow(entry.conversationId);
  openEntry(entry);
}

/** Skips folders, because they have no text box in which somebody could go on writing. */
export function openNeighbour(direction: -1 | 1): void {
  const chats = shownList().filter((entry) => !isFolder(entry));
  const place = placeIn(chats);
  if (place >= 0) stepTo(chats[place + direction]);
}

export function openNextUnread(direction: -1 | 1): void {
  const entries = shownList();
  stepTo(firstUnread(roundFrom(entries, placeIn(entries), direction)));
}

export const openFirst = (): void => stepTo(shownList()[0]);
export const openLast = (): void => stepTo(shownList().at(-1));

export function openUnreadOrHide(): void {
  const entry = firstUnread(shownList());
  if (entry) {
    showNews(entry.conversationId);
    stepTo(entry);
  } else {
    ipcSend("hideMainWindow");
  }
}
