import { t } from "../../../lib/translator.ts";
import type { Question } from "./useFiles.ts";

type Column = NonNullable<Question["sortType"]>;
export type Sorting = Pick<Question, "direction" | "sortType">;

/** As the columns stand, from left to right. */
export const COLUMNS: readonly { column: Column; title: () => string }[] = [
  { column: "fileExtensionTypes", title: () => t("类型") },
  { column: "fileName", title: () => t("名称") },
  { column: "fileSize", title: () => t("大小") },
  { column: "sendId", title: () => t("来源") },
  { column: "time", title: () => t("时间") },
];

/** Nobody has chosen a column: the newest file comes first. */
export const UNSORTED: Sorting = { direction: 1 };

/** A column begins with its largest, and is turned over when it is chosen again. */
export function sortedBy(column: Column, { sortType, direction }: Sorting): Sorting {
  return { sortType: column, direction: sortType === column && direction === 1 ? -1 : 1 };
}
