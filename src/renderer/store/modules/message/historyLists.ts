import type { PageFile } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import type { HistoryState } from "./history.ts";

/** Answers the entry itself when it stays as it is, and nothing when it goes. */
export type Rewrite = <Entry extends PageFile>(entry: Entry) => Entry | undefined;

const { history, favorite, shareHistoryMsg } = MessageSource;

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
 * Goes through the lists beside the open conversation: those of one source, or all; "history" stands for all of views.
 * Only lists in which something has changed are replaced; the answer says whether there was one.
 */
export function rewriteLists(state: HistoryState, rewrite: Rewrite, source?: MessageSource): boolean {
  let hasChanged = false;
  const isMeant = (...sources: MessageSource[]) => source === undefined || sources.includes(source);
  const go = <Entry extends PageFile>(list: Entry[], replace: (next: Entry[]) => void) => {
    const next = list.map(rewrite);
    if (next.every((entry, at) => entry === list[at])) return;
    hasChanged = true;
    replace(next.filter((entry) => entry !== undefined));
  };

  for (const name of isMeant(favorite) ? (["favoriteMessages", "searchFavoriteMessages"] as const) : []) {
    go(state.favoriteData[name], (next) => {
      state.favoriteData = { ...state.favoriteData, [name]: next };
    });
  }
  go(isMeant(shareHistoryMsg) ? state.shareHistoryMessages : [], (next) => {
    state.shareHistoryMessages = next;
  });
  for (const list of viewLists) if (isMeant(list.source, history) && list.rewrite(rewrite)) hasChanged = true;
  return hasChanged;
}
