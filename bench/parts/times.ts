import type { Figure } from "../../scripts/bench.ts";
import { median, quantile } from "../../scripts/statistics.ts";

/**
 * The figures for a series of times. The first one is listed separately, because code and pictures were loaded then.
 */
export function timeFigures([first = Number.NaN, ...times]: number[]): Figure[] {
  return [
    { figure: "median", value: median(times), unit: "ms" },
    { figure: "p95", value: quantile(times, 0.95), unit: "ms" },
    { figure: "first", value: first, unit: "ms" },
  ];
}
