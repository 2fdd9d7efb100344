import type { UserId } from "../../../../bridge/ids.ts";
import { chatDay, startOfChatDay } from "../../../lib/times.ts";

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
  week: { months: 0, days: 7 },
  month: { months: 1, days: 0 },
  quarter: { months: 3, days: 0 },
} as const;
export type Range = keyof typeof RANGES;

/** From the beginning of that day on. A month that is too short for it hands it on to the next. */
export function startOfRange(range: Range, now = Date.now()): number {
  const { year, month, day } = chatDay(now);
  const { months, days } = RANGES[range];
  return startOfChatDay(year, month - months, day - days) / 1000;
}
