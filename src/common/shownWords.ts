import type { UserId } from "../bridge/ids.ts";
import type { TextItem } from "../bridge/message.ts";

/** Fields whose text is visible on cards. All others contain ids, addresses and numbers. */
const SHOWN = new Set([
  "name",
  "title",
  "description",
  "address",
  "theme",
  "meetingTitle",
  "remark",
  "creator",
  "memberName",
  "file_name",
  "msg",
  "mainidDesc",
  "content",
  "reason",
  "text",
  "value",
  "keyName",
  "desc",
  "mainTitle",
  "mainDesc",
  "tipsType",
  "tipsTitle",
  "row1",
  "row2",
  "row3",
  "userName",
  "applyTitle",
  "applyContent",
  "applyName",
  "deviceName",
  "osVersion",
  "from",
  "englishName",
  "corpName",
  "job",
  "emotionDescription",
  "btnText",
]);

/** All visible texts of a message, including those of messages that it forwards. */
export function* shownWords(content: object, nameOf: (id: UserId) => string, list = ""): Generator<string> {
  for (const [key, value] of Object.entries(content)) {
    const field = list || key; // entries of a list have no name: they count as the list's field
    if (field === "richMessage") yield written(value, nameOf);
    else if (typeof value === "string") {
      if (value && SHOWN.has(field)) yield value;
    } else if (typeof value === "object" && value) yield* shownWords(value, nameOf, Array.isArray(value) ? field : "");
  }
}

function written(items: readonly TextItem[], nameOf: (id: UserId) => string): string {
  return items
    .map((item) => ("atUserId" in item ? `@${nameOf(item.atUserId)} ` : "text" in item ? item.text : item.emotion))
    .join("");
}
