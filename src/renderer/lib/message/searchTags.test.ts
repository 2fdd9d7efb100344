/*
 * Checks which spellings hitsOf treats as the same word, with bars around each expected hit.
 */
import { expect, test } from "vitest";
import { hitsOf } from "./searchTags.ts";

test.each([
  ["GROSSE", "Eine |große| Übung"],
  ["große", "|GROSSE| und |Große|"],
  ["istanbul", "|İstanbul|, |ISTANBUL|"],
  ["οδος", "|ΟΔΟΣ| |οδοσ|"],
  ["отчёт", "|ОТЧЁТ|.docx"],
  ["a.(b", "a-(b |A.(B|"],
])("%s is marked wherever a search would find it", (word, marked) => {
  // The pattern's group makes split keep the hits, so its parts must equal the text cut at the
  // bars.
  expect(marked.replaceAll("|", "").split(hitsOf([word])!)).toEqual(marked.split("|"));
});
