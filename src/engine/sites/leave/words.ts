import { daysBetween, wordsFor } from "../days.ts";
import type { Leave } from "./requests.ts";

export const STATES: Record<Leave["state"], string> = { waiting: "审批中", approved: "已批准", refused: "未批准" };

/** Names the year, because a date that is typed in December easily gets the old one. */
export function daysIn({ firstDay, lastDay }: Pick<Leave, "firstDay" | "lastDay">): string {
  const [first, last] = [firstDay, lastDay].map((day) => `${Number.parseInt(day, 10)}年${wordsFor(day)}`);
  const span = firstDay === lastDay ? first : `${first}至${last}`;
  return `${span}，共 ${daysBetween(firstDay, lastDay)} 天`;
}
