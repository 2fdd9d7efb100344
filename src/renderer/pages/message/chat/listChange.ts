import type { MessageEntry } from "../../../store/modules/message/messageList.ts";

type Entries = readonly Pick<MessageEntry, "uniqid">[];

/** What happened to the list: "top" tells the rows that are seen to keep their distance from its end. */
export function changeOf(before: Entries, now: Entries): "top" | "replaced" | "other" {
  const [first, last] = [before[0]?.uniqid, before.at(-1)?.uniqid];
  if (!first || !now.some(({ uniqid }) => uniqid === first || uniqid === last)) return "replaced";
  return now.length > before.length && now[0]?.uniqid !== first && now.at(-1)?.uniqid === last ? "top" : "other";
}
