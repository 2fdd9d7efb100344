/*
 * Checks three pure layout rules: which neighbouring groups merge into one section, how many
 * applications a folded group shows, and how many columns fit.
 */
import { expect, test } from "vitest";
import type { WorkbenchApp } from "../../../../bridge/workbench.ts";
import { columnsIn, sectionsOf, whenFolded } from "./sections.ts";

test("adjacent groups with figures share a section, except for the most used applications", () => {
  const types = { "-1": 1, 1: 1, 2: 1, 3: 0, 4: 1, 5: 2 } as const;
  const groups = [-1, 1, 2, 3, 4, 5].map((groupId) => ({
    groupId,
    name: "",
    groupType: types[String(groupId) as keyof typeof types],
  }));
  // Group 3 has type 0, which ends the run of 1 and 2, so 4 starts a new section.
  expect(sectionsOf(groups).map(({ id, hasFigures }) => [id, hasFigures])).toEqual([
    ["-1", false],
    ["1:2", true],
    ["3", false],
    ["4", true],
    ["5", false],
  ]);
});

// Two rows of 5 hold 10; with 12 applications one place is given up, leaving 9.
test.each([
  [10, 5, 10],
  [12, 5, 9],
  [14, 7, 14],
  [15, 7, 13],
])("of %i applications in %i columns, %i are shown at first", (count, columns, shown) => {
  const apps = Array.from({ length: count }, () => ({}) as WorkbenchApp);
  expect(whenFolded(apps, columns)).toHaveLength(shown);
});

// For 1000 and 60, 884 px remain after the margins: 6 cells of 137.
test.each([
  [900, 60, 5],
  [960, 60, 5],
  [1000, 60, 6],
  [1100, 60, 7],
  [1176, 60, 7],
  [1920, 0, 7],
  [1000, 0, 6],
])("in a window of %i px, %i of them used elsewhere, there are %i columns", (width, besides, columns) => {
  expect(columnsIn(width, besides)).toBe(columns);
});
