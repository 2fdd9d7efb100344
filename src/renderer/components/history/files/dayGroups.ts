/*
 * Sorts files by time and gathers them under day titles for display.
 */
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { getDayTitle } from "../../../lib/times.ts";

export interface DayGroup {
  day: string;
  files: PageMessage[];
}

/**
 * A received time of 0 or none falls back to the sent time.
 */
const timeOf = ({ receivedTime, sendTime }: PageMessage) => receivedTime || sendTime;

/** Groups files by day, the newest day first. */
export function groupedByDay(files: readonly PageMessage[], now = Date.now()): DayGroup[] {
  const sorted = files.toSorted((one, other) => timeOf(other) - timeOf(one));
  // The map keeps the order of first appearance, so sorted files give sorted days.
  const groups = Map.groupBy(sorted, (file) => getDayTitle(timeOf(file), now));
  return [...groups].map(([day, files]) => ({ day, files }));
}
