/*
 * Calls `regroup` on a list, then on an altered copy with the earlier groups, and compares groups
 * by identity, since an equal copy would still be drawn again.
 */
import { expect, test } from "vitest";
import { type Group, regroup } from "./groups.ts";

const rows = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => ({ uniqid: String(from + at), text: "" }));
const flat = <Entry>(groups: Group<Entry>[]) => groups.flatMap(({ entries }) => entries);

test("rows that were drawn as one group stay one when others are added around them", () => {
  const list = rows(100, 170);
  const first = regroup(list, []);
  const older = [...rows(79, 100), ...list];
  // Row 100 is a known key, so it starts its own group although the group of 79 to 99 has only 21
  // rows.
  const second = regroup(older, first);
  expect(flat(second)).toEqual(older);
  expect(second.slice(1)).toEqual(first);
  expect(second.slice(1).every((group, at) => group === first[at])).toBe(true);

  const newer = [...older, ...rows(170, 200)];
  // The group from 160 had 10 rows and fills up to 189, so only the three before it stay.
  const third = regroup(newer, second);
  expect(flat(third)).toEqual(newer);
  expect(third.slice(0, 3).every((group, at) => group === second[at])).toBe(true);
});

test("a changed or deleted message affects only its own group", () => {
  const list = rows(0, 90);
  const before = regroup(list, []);
  const changed = list.map((row) => (row.uniqid === "40" ? { ...row, text: "new" } : row));
  expect(regroup(changed, before).map((group, at) => group === before[at])).toEqual([true, false, true]);
  // Row 31 now starts the middle group.
  const shorter = list.filter(({ uniqid }) => uniqid !== "30");
  const after = regroup(shorter, before);
  expect(flat(after)).toEqual(shorter);
  expect(after.at(-1)).toBe(before.at(-1));
});
