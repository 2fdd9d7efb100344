import type { UserId } from "../../../../bridge/ids.ts";
import { startOfDay, timeBefore } from "../../../lib/times.ts";

/**
 * What a tab beside a chat shows only. Each change is a new object. `FilesTab` and `PicturesTab` get it as the prop
 * `filters`, next to `conversation` and `isShown`.
 */
export interface HistoryFilters {
  /** Seconds; 0 is no limit. */
  startTime: number;
  sender?: UserId;
  /** All of them. Pictures have none. */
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

/** From the beginning of that day on. */
export function startOfRange(range: Range, now = Date.now()): number {
  return Number(startOfDay(timeBefore(now, RANGES[range]))) / 1000;
}
