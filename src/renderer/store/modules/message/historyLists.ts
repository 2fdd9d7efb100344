import type { ConversationId } from "../../../../bridge/ids.ts";
import type { PageFile } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import type { HistoryState } from "./history.ts";

/** Answers the entry itself when it stays as it is, and nothing when it goes. */
export type Rewrite = <Entry extends PageFile>(entry: Entry) => Entry | undefined;

const { history, sideHistoryMsg, sideHistoryFile, historyMsg, historyFile, favorite, shareHistoryMsg } = MessageSource;

/** Which source shows which list of a history. "history" stands for all of them. */
const HISTORY_LISTS = [
  ["sideHistoryMessagesMap", "messages", sideHistoryMsg],
  ["sideHistoryMessagesMap", "searchMessages", sideHistoryMsg],
  ["sideHistoryMessagesMap", "fileMessages", sideHistoryFile],
  ["sideHistoryMessagesMap", "imageAndVideo", sideHistoryFile],
  ["historyMessagesMap", "messages", historyMsg],
  ["historyMessagesMap", "fileMessages", historyFile],
  ["historyMessagesMap", "imageAndVideo", historyFile],
] as const;

/** Belongs to a view. Says whether something in it has changed. */
export interface ViewList {
  source: MessageSource;
  rewrite(rewrite: Rewrite): boolean;
}

const viewLists = new Set<ViewList>();

/** From now on whatever becomes of a message reaches this list too. Ends with what is answered. */
export function followRewrites(list: ViewList): () => void {
  viewLists.add(list);
  return () => viewLists.delete(list);
}

/**
 * Goes through the lists beside the open conversation: those of one source, or all. Only lists in which something has
 * changed are replaced; the answer says whether there was one.
 */
export function rewriteLists(
  state: HistoryState,
  rewrite: Rewrite,
  { source, conversationId }: { source?: MessageSource; conversationId?: ConversationId } = {},
): boolean {
  let hasChanged = false;
  const isMeant = (...sources: MessageSource[]) => source === undefined || sources.includes(source);
  const idsIn = (map: object) => (conversationId ? [conversationId] : (Object.keys(map) as ConversationId[]));
  const go = <Entry extends PageFile>(list: Entry[] | undefined, replace: (next: Entry[]) => void) => {
    const next = list?.map(rewrite);
    if (!next || next.every((entry, at) => entry === list?.[at])) return;
    hasChanged = true;
    replace(next.filter((entry) => entry !== undefined));
  };

  for (const [map, name, shownBy] of HISTORY_LISTS) {
    for (const id of isMeant(shownBy, history) ? idsIn(state[map]) : []) {
      go<PageFile>(state[map][id]?.[name], (next) => {
        state[map] = { ...state[map], [id]: { ...state[map][id], [name]: next } };
      });
    }
  }
  for (const name of isMeant(favorite) ? (["favoriteMessages", "searchFavoriteMessages"] as const) : []) {
    go(state.favoriteData[name], (next) => {
      state.favoriteData = { ...state.favoriteData, [name]: next };
    });
  }
  go(isMeant(shareHistoryMsg) ? state.shareHistoryMessages : [], (next) => {
    state.shareHistoryMessages = next;
  });
  // No view shows these as they are: pages of them are taken into the lists above.
  for (const id of source === undefined ? idsIn(state.searchedMessages) : []) {
    go(state.searchedMessages[id]?.messages, (messages) => {
      state.searchedMessages = { ...state.searchedMessages, [id]: { ...state.searchedMessages[id], messages } };
    });
  }
  for (const list of viewLists) if (isMeant(list.source, history) && list.rewrite(rewrite)) hasChanged = true;
  return hasChanged;
}
