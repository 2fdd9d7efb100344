/** Says of each figure whether it still grows when the run ends. */
import { median } from "../statistics.ts";
import type { Sample } from "./sample.ts";

export interface Moment {
  minute: number;
  figures: Sample;
}

/** What a figure may gain in half a run and still pass for noise: a share of itself, and at least that much. */
const NOISE = { share: 0.05, least: 1 };

/** The first half loads code and fills caches, so only the second is judged. */
function trendOf(moments: Moment[], name: string): { perHour: number; grows: boolean } {
  const half = Math.floor((moments.at(-1)?.minute ?? 0) / 2);
  const points = moments.flatMap(({ minute, figures: { [name]: value } }) =>
    minute >= half && value !== undefined ? { minute, value } : [],
  );
  // The median of all slopes: a window that was just closing does not tilt it.
  const perMinute = median(
    points.flatMap((to, at) => points.slice(0, at).map((from) => (to.value - from.value) / (to.minute - from.minute))),
  );
  const noise = Math.max(NOISE.least, NOISE.share * median(points.map(({ value }) => value)));
  return { perHour: perMinute * 60, grows: perMinute * half > noise };
}

/** Whether all is level. */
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
