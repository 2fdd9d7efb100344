/*
 * Checks the colour and letters derived from file names.
 */
import { expect, test } from "vitest";
import { sheetOf } from "./fileKinds.ts";

// `constructor` has more than four letters and `说明` is not Latin, so neither is shown as letters.
test.each([
  ["预算.XLSX", "sheet", "X"],
  ["v2.0.tar", "archive", "TAR"],
  ["README", "other", ""],
  ["a.constructor", "other", ""],
  ["b.说明", "other", ""],
])("the icon of the file %s", (name, colour, letters) => {
  expect(sheetOf(name)).toEqual({ colour, letters });
});
