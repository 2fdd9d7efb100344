/*
 * Checks how `entriesOf` numbers, sorts and cuts off nested records, and which time texts follow
 * from its entries. The helpers wrap bare messages in a record with a fixed id and flatten the
 * result, each record before its contents, so that all levels can be compared in one list.
 */
import { expect, test } from "vitest";
import type { PageForwardedMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import { entriesOf, LEVELS, onlyYear, type RecordEntry, rangeDate, timeText } from "./recordEntries.ts";

const DAY = 24 * 3600;
const record = (...messages: PageForwardedMessage[]) => ({ title: "", count: 999, isShareHistory: false, messages });
const entries = (...messages: PageForwardedMessage[]) =>
  entriesOf({
    messageId: "90071992547409930000",
    conversationId: "c",
    forwardMessage: record(...messages),
  } as PageMessage);

const all = (list: RecordEntry[]): RecordEntry[] =>
  list.flatMap((entry) => [entry, ...all((entry.forwardMessage?.messages ?? []) as RecordEntry[])]);

test("files in nested records have separate ids, and the oldest message comes first", () => {
  const inner = (time: number) => ({
    type: 4,
    time,
    forwardMessage: record({ type: 3, time: 2 }, { type: 3, time: 1 }),
  });
  const found = all(entries(inner(20), { type: 3, time: 30 }, inner(10)));
  // Sorting stays within each record: 1 and 2 follow their own parent instead of moving to the
  // front.
  expect(found.map(({ sendTime }) => sendTime)).toEqual([10, 1, 2, 20, 1, 2, 30]);
  expect(new Set(found.map(({ fileCheckMesasgeId }) => fileCheckMesasgeId)).size).toBe(found.length);
  // Numbers are given in the order of input, before sorting: the first record takes 1, its
  // messages 2 and 3, the message of time 30 takes 4, and this record 5. The id is too large for
  // an exact number, so it needs BigInt.
  expect(found[0]).toMatchObject({ contentType: 4, conversationId: "c", fileCheckMesasgeId: "90071992547409930005" });
});

test("very deeply nested records are cut off", () => {
  let deep: PageForwardedMessage = { type: 0, time: 1 };
  for (let level = 0; level < 50; level++) deep = { type: 4, time: 1, forwardMessage: record(deep) };
  expect(all(entries(deep))).toHaveLength(LEVELS);
});

// Day 400 falls in 1971, so no common year stands above and the year appears beside the time. 1e20
// seconds lie outside the range of Date and count as no time.
test.each<[string, (number | undefined)[], string, string]>([
  ["one day", [DAY, DAY + 60], "01-02 00:00 ", "1970-01-02"],
  ["several days", [DAY, 3 * DAY], "01-02 00:00 ", "1970-01-02 - 1970-01-04 "],
  ["several years", [DAY, 400 * DAY], "1970-01-02 00:00 ", "1970-01-02 - 1971-02-05 "],
  ["no time, or none that there is", [undefined, 1e20], "unknown", ""],
])("the times shown for a record with %s", (_, times, first, range) => {
  const found = entries(...times.map((time) => ({ type: 0, time })));
  expect(timeText(found[0]!, onlyYear(found))).toBe(first);
  expect(rangeDate(found)).toBe(range);
});
