import type { UserId } from "../../../../bridge/ids.ts";

/**
 * What the tab beside a chat is asked to show only. `FilesTab` and `PicturesTab` get it as the prop `filters`, next to
 * `conversation` and `isShown`: each change is a new object. They expose `reload()`.
 */
export interface HistoryFilters {
  /** Seconds; 0 is no limit. */
  startTime: number;
  sender?: UserId;
  /** All of them. Pictures have none. */
  words: readonly string[];
}

export const NO_FILTERS: HistoryFilters = { startTime: 0, words: [] };
