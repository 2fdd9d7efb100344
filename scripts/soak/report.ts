/** Reports for each figure whether it was still growing at the end of the run. */
import { median } from "../statistics.ts";
import type { Sample } from "./sample.ts";

export interface Moment {
  minute: number;
  figures: Sample;
}

/**
 * How much a figure may grow in half a run without counting as growth: a share of its value, but at least this much.
 */
const NOISE = { share: 0.05, least: 1 };

/** The trend of the second half. In the first half code is loaded and caches are filled. */
function trendOf(moments: Moment[], name: string): { perHour: number; grows: boolean } {
  const half = Math.floor((moments.at(-1)?.minute ?? 0) / 2);
  const points = moments.flatMap(({ minute, figures: { [name]: value } }) =>
    minute >= half && value !== undefined ? { minute, value } : [],
  );
  // The median of all slopes, because a single unusual value hardly changes it.
  const perMinute = median(
    points.flatMap((to, at) => points.slice(0, at).map((from) => (to.value - from.value) / (to.minute - from.minute))),
  );
  const noise = Math.max(NOISE.least, NOISE.share * median(points.map(({ value }) => value)));
  return { perHour: perMinute * 60, grows: perMinute * half > noise };
}

/** Prints the report and returns whether no figure was growing. */
export function printReport(moments: Moment[], marked: Moment[], rested: Sample): boolean {
  const rows = Object.keys(marked.at(-1)?.figures ?? {}).map((name) => ({ name, ...trendOf(moments, name) }));
  const print = (name: string, cells: (string | undefined)[]) =>
    console.log(name.padEnd(20) + cells.map((cell = "-") => cell.padStart(10)).join(""));

  print("minute", [...marked.map(({ minute }) => String(minute)), "at rest", "per hour"]);
  for (const { name, perHour, grows } of rows) {
    const values = [...marked.map(({ figures }) => figures[name]), rested[name], perHour];
    const verdict = Number.isNaN(perHour) ? "unknown" : grows ? "GROWS" : "level";
    print(name, [...values.map((value) => value?.toFixed(1)), verdict]);
  }
  return rows.every(({ grows }) => !grows);
}
