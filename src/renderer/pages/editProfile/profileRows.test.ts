/*
 * Tests the rules of the profile form without drawing it: how rows combine a record with edits,
 * which fields disappear, what is saved, which aliases are accepted, and where the picture's frame
 * ends.
 */
import { expect, test } from "vitest";
import type { CustomField, UserRecord } from "../../../bridge/people.ts";
import { framedPart } from "./framing.ts";
import { aliasProblem, changesIn, rowsOf } from "./profileRows.ts";

/**
 * With these rules no field is fixed, so hiding alone removes only the position.
 */
const free = { noEditDefaultFields: [], noEditCustomFields: [] };
const text = (fieldId: string, name: string, value: string): CustomField => ({
  fieldId,
  name,
  value,
  fieldType: 0,
  urlInfo: { name: "", url: "" },
  isExternalField: false,
});
const lin: Partial<UserRecord> = { name: "林晓雨", englishName: "Lin", phone: "8201" };

test("a late answer does not replace what is being typed, and only typed changes are saved", () => {
  const edits = { phone: { value: "8" }, "custom 2": { value: "B302" } };
  const fields = [text("1", "地点", "A"), text("2", "地点", "B")];
  const rows = rowsOf({ ...lin, name: "林小雨", phone: "9999", customFields: fields }, free, edits);

  expect(Object.fromEntries(rows.map(({ key, value }) => [key, value]))).toMatchObject({
    name: "林小雨",
    phone: "8",
    "custom 1": "A",
    "custom 2": "B302",
  });
  // The name is there without an edit, because it is always sent. `toEqual` ignores the properties
  // that are `undefined`, here `englishName` and `gender`.
  expect(changesIn(rows, edits)).toEqual({
    name: "林小雨",
    phone: "8",
    customerFields: [{ fieldId: "2", fieldName: "地点", fieldValue: "B302", fieldType: 0, isExternalField: false }],
  });
});

test("a hidden field can be changed unless it is fixed, and a hidden position is never shown", () => {
  const hidden = { ...lin, isHideEnglishName: true, isHidePhone: true, isHidePosition: true };
  // Of the hidden `englishName` and `phone` only the first is fixed as well, so it goes and
  // `phone` stays.
  const rows = rowsOf(hidden, { ...free, noEditDefaultFields: [5] }, {});

  expect(rows.map(({ key }) => key)).toEqual(["name", "gender", "mobile", "phone", "email"]);
});

test.each([
  ["", ""],
  ["a-b-c", ""],
  ["a-b-", "开头或结尾"],
  ["-a", "开头或结尾"],
  ["林", "只能由"],
])("whether the alias %o is valid", (alias, problem) => {
  expect(aliasProblem(alias)).toContain(problem);
  // Every string contains the empty one, so a valid alias needs this stricter check.
  if (!problem) expect(aliasProblem(alias)).toBe("");
});

test.each([
  [
    { zoom: 1, x: 0.5, y: 0.5 },
    { side: 3000, left: 500, top: 0 },
  ],
  [
    { zoom: 3, x: 0, y: 1 },
    { side: 1000, left: 0, top: 2000 },
  ],
  [
    { zoom: 2, x: 0.5, y: 0.5 },
    { side: 1500, left: 1250, top: 750 },
  ],
])("the frame %o stays inside the picture", (framing, part) => {
  // With zoom 3 the side is 3000 / 3 = 1000. For `y: 1` the top would be 3000 - 500 = 2500 and is
  // limited to 3000 - 1000 = 2000.
  expect(framedPart(4000, 3000, framing)).toEqual(part);
});
