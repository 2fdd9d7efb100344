import type { PageFile } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import type { HistoryState } from "./history.ts";

/** Answers the same entry when nothing changes, and nothing when the entry is to be removed. */
export type Rewrite = <Entry extends PageFile>(entry: Entry) => Entry | undefined;

const { history, favorite, shareHistoryMsg } = MessageSource;

/** A list that belongs to a view. It answers whether something in it has changed. */
export interface ViewList {
  source: MessageSource;
  rewrite(rewrite: Rewrite): boolean;
}

const viewLists = new Set<ViewList>();

/** Has this list follow every change of a message. Answers the function that ends it. */
export function followRewrites(list: ViewList): () => void {
  viewLists.add(list);
  return () => viewLists.delete(list);
}

/**
 * Changes the lists beside the open conversation: those of one source or all; "history" stands for all lists of views.
 * Only lists with a change are replaced. Answers whether there was one.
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
