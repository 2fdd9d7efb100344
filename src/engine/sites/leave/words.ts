import { daysBetween, wordsFor } from "../days.ts";
import type { Leave } from "./requests.ts";

export const STATES: Record<Leave["state"], string> = { waiting: "审批中", approved: "已批准", refused: "未批准" };

export function daysIn({ firstDay, lastDay }: Pick<Leave, "firstDay" | "lastDay">): string {
  const span = firstDay === lastDay ? wordsFor(firstDay) : `${wordsFor(firstDay)}至${wordsFor(lastDay)}`;
  return `${span}，共 ${daysBetween(firstDay, lastDay)} 天`;
}
