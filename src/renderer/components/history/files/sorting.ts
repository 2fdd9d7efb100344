import { t } from "../../../lib/translator.ts";
import type { Question } from "./useFiles.ts";

type Column = NonNullable<Question["sortType"]>;
export type Sorting = Pick<Question, "direction" | "sortType">;

/** In the order of the columns, from left to right. */
export const COLUMNS: readonly { column: Column; title: () => string }[] = [
  { column: "fileExtensionTypes", title: () => t("类型") },
  { column: "fileName", title: () => t("名称") },
  { column: "fileSize", title: () => t("大小") },
  { column: "sendId", title: () => t("来源") },
  { column: "time", title: () => t("时间") },
];

/** The order before a column is chosen: the newest file first. */
export const UNSORTED: Sorting = { direction: 1 };

/** A newly chosen column is sorted in descending order. Another click reverses it. */
export function sortedBy(column: Column, { sortType, direction }: Sorting): Sorting {
  return { sortType: column, direction: sortType === column && direction === 1 ? -1 : 1 };
}
