import type { UserId } from "../../../../bridge/ids.ts";
import { startOfDay, timeBefore } from "../../../lib/times.ts";

/** The filters of a tab. Each change makes a new object. `FilesTab` and `PicturesTab` get it as the prop `filters`. */
export interface HistoryFilters {
  /** In seconds; 0 for no limit. */
  startTime: number;
  sender?: UserId;
  /** All words have to match. Pictures have no words. */
  words: readonly string[];
}

export const NO_FILTERS: HistoryFilters = { startTime: 0, words: [] };

export const isNarrowed = ({ startTime, sender, words }: HistoryFilters): boolean =>
  startTime > 0 || sender !== undefined || words.length > 0;

const RANGES = {
  week: { days: 7 },
  month: { months: 1 },
  quarter: { months: 3 },
} as const;
export type Range = keyof typeof RANGES;

/** The beginning of the first day. */
export function startOfRange(range: Range, now = Date.now()): number {
  return Number(startOfDay(timeBefore(now, RANGES[range]))) / 1000;
}
