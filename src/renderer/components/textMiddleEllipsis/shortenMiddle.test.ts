import { expect, test } from "vitest";
import { shortenMiddle } from "./shortenMiddle.ts";

const LETTER = 10;
const widthOf = (text: string) => text.length * LETTER;

test.each([
  ["a name with room enough", "报告.docx", 1, 100, "报告.docx"],
  ["a name as wide as its element", "report.docx", 1, 110, "report.docx"],
  ["a long name keeps its end", "annual-report-final.docx", 1, 120, "an...l.docx"],
  ["two rows hold more", "annual-report-of-the-whole-institute-final.docx", 2, 160, "annual-report-of-t...nal.docx"],
  ["no room for any beginning", "annual-report-final.docx", 1, 20, "...x"],
  ["an element that is not on show", "annual-report-final.docx", 1, 0, "annual-report-final.docx"],
  ["nothing", "", 1, 100, ""],
])("a text shortened in its middle: %s", (_, text, rows, width, shown) => {
  expect(shortenMiddle(text, rows, width, widthOf)).toBe(shown);
});
