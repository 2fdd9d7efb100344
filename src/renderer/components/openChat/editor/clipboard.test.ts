/*
 * Pins down how pasted text is normalised, and when a text stands for files instead of words.
 */
import { expect, test } from "vitest";
import { cleanText, pathsIn } from "./clipboard.ts";

test.each([
  ["an office program's line ends and blanks", "甲\u00a0乙\r\n丙\r丁", "甲 乙\n丙\n丁"],
  ["a terminal's colours", "\u001b[31m错误\u001b[0m\ta", "错误\ta"],
  ["a line break inside an office program's paragraph", "甲\v乙", "甲\n乙"],
  ["marks that nobody sees", "\ufeffa\u0000b", "ab"],
])("pasted text without invisible characters: %s", (_, text, clean) => {
  expect(cleanText(text)).toBe(clean);
});

test.each([
  ["/a/b.txt\n/c d.png", ["/a/b.txt", "/c d.png"]],
  ["file:///a%20b/%E5%9B%BE.png\n", ["/a b/图.png"]],
  ["x-special/nautilus-clipboard\ncopy\nfile:///a.txt\n", ["/a.txt"]],
  ["/", []],
  ["// a comment", []],
  ["file:///100%", []],
  ["/etc\nist ein Ordner", []],
])("the text %j of a file manager stands for the files %j", (text, paths) => {
  expect(pathsIn(text)).toEqual(paths);
});
