import { expect, test } from "vitest";
import { plainName } from "./names.ts";

test.each([
  [" 周例会 ", "周例会"],
  ["第一行\n\n第二行", "第一行 第二行"],
  ["照片\u202egpj.exe", "照片gpj.exe"],
  ["\u2067עברית\u2069 123", "עברית 123"],
  ["👨‍👩‍👧 می‌خواهم", "👨‍👩‍👧 می‌خواهم"],
  ["\u200b \u3000\u0007", ""],
])("the name %j becomes %j", (name, plain) => {
  expect(plainName(name)).toBe(plain);
});
