/*
 * Each case runs `watermarkRows` with settings, a person and the expected pair of even and odd
 * rows. Company and date are passed in as fixed values, so the results depend on neither the clock
 * nor the user store.
 */
import { expect, test } from "vitest";
import type { UserRecord } from "../../bridge/people.ts";
import type { WatermarkInfo } from "./modules/user/state.ts";
import { watermarkRows } from "./watermark.ts";

/**
 * The cast lets the record leave out fields such as `phone`. The last four digits of `mobile` give
 * "1001".
 */
const LIN = {
  name: "林晓雨",
  englishName: "",
  emailAddr: "lin@qinghe.example",
  mobile: "15400001001",
  customFields: [{ fieldId: "7", value: "A-12" }],
} as unknown as UserRecord;

// In the case with five codes, the empty `englishName`, the unknown code 99 and the id "8", which
// no custom field has, all drop out without leaving a gap.
test.each<[string, WatermarkInfo, Partial<UserRecord>, [string[], string[]]]>([
  [
    "nothing chosen",
    {},
    LIN,
    [
      ["林晓雨", "1001"],
      ["林晓雨", "1001"],
    ],
  ],
  [
    "a short number",
    {},
    { name: "林", mobile: "110" },
    [
      ["林", "110"],
      ["林", "110"],
    ],
  ],
  [
    "too short a number to be chosen",
    { waterMarkDisplayFields: [1, 6] },
    { name: "林", mobile: "110" },
    [["林"], ["林"]],
  ],
  [
    "fields in their order, without empty ones",
    { waterMarkDisplayFields: [1001, 5, 4, 1000, 99], waterMarkDisplayField_ids: ["8", "7"] },
    LIN,
    [
      ["2026/12/27", "lin@qinghe.example", "青禾", "A-12"],
      ["2026/12/27", "lin@qinghe.example", "青禾", "A-12"],
    ],
  ],
  [
    "two fields share the rows with the wording, of which 15 signs count",
    { waterMarkDisplayFields: [1, 6], customWaterMarkingWording: "一二三四五六七八九十一二三四五六七" },
    LIN,
    [
      ["1001", "一二三四五六七八九十一二三四五"],
      ["林晓雨", "一二三四五六七八九十一二三四五"],
    ],
  ],
  ["one field", { waterMarkDisplayFields: [1], customWaterMarkingWording: "机密" }, LIN, [["机密"], ["林晓雨"]]],
  ["the wording alone", { customWaterMarkingWording: "机密" }, LIN, [["机密"], ["机密"]]],
])("the text of a watermark: %s", (_, info, person, rows) => {
  expect(watermarkRows(info, person, { company: "青禾", today: "2026/12/27" })).toEqual(rows);
});
