/*
 * Checks look-up and filling of texts, both directly and through the shared `i18n` object, and the
 * paths of pictures. The tests that use `i18n` expect simplified Chinese at their start, so the
 * language is set back after each test.
 */
import { afterEach, expect, test } from "vitest";
import { fill, langResPath, lookUp } from "./texts.ts";
import { i18n } from "./translator.ts";

afterEach(() => {
  // The setter changes a variable of the module, which would otherwise carry English over into
  // later tests.
  i18n.locale = "zh_CN";
});

test("the language can change at any time", () => {
  const key = "重新加载";
  expect(i18n.t(key)).toBe(key);
  i18n.locale = "en_US";
  // The table is chosen at each call, so no text is kept from the former language.
  expect(i18n.t(key)).toBe("Load again");
});

test.each([
  ["a key that the table lacks", "张三", "张三"],
  ["an empty translation", "空", "空"],
  ["the name of something every object has", "constructor", "constructor"],
  ["a blank belongs to the key", "今天 ", "Today "],
])("look-up: %s", (_, key, text) => {
  // An empty translation falls back to its key, and only the table's own entries count, so
  // "constructor" does not yield an inherited function.
  expect(lookUp({ 空: "", "今天 ": "Today " }, key)).toBe(text);
});

test.each([
  ["values in another order", "{b} {a}", { a: 1, b: "二" }, "二 1"],
  ["by position", "最多{0}个", { 0: "3" }, "最多3个"],
  ["without a value it stays", "{a}{b}{c}{d}", { a: "", b: 0, c: null }, "{a}{b}{c}{d}"],
  ["a value with braces and dollars is only text", "{a}和{b}", { a: "{b}$&", b: "李四" }, "{b}$&和李四"],
  ["a name with real marks is whole", "退出“{a}”？", { a: "လျှော့ ผู้ใหญ่ בְּרֵאשִׁ֖ית" }, "退出“လျှော့ ผู้ใหญ่ בְּרֵאשִׁ֖ית”？"],
  [
    "marks in heaps do not cover the rest",
    "退出“{a}”？",
    { a: `z${"\u0300".repeat(99)}o` },
    `退出“z${"\u0300".repeat(8)}o”？`,
  ],
  ["nothing is taken from where every object comes from", "{toString}", {}, "{toString}"],
])("placeholders: %s", (_, key, values, text) => {
  // `t` treats "", 0 and null like a missing value, so their placeholders stay; the text "0" would
  // be filled in. Values are inserted by a function, which keeps "$&" literal.
  expect(i18n.t(key, values)).toBe(text);
});

test("missing values are left out of a text", () => {
  // Unlike `t`, `fill` itself accepts an empty text as a value; only undefined or null keeps the
  // placeholder.
  expect(fill("{a}条", () => "")).toBe("条");
});

test.each([
  ["linux", "static/image/logo/icon_64.png"],
  ["win32", "static/image/custom_pack_lang_res/en_US/logo/icon_64.png"],
] as const)("the language of pictures with text on %s", (platform, path) => {
  expect(langResPath("logo/icon_64.png", "en_US", platform)).toBe(path);
});
