import { globSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import en_US from "./files/lang/en_US.json" with { type: "json" };
import zh_CN from "./files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "./files/lang/zh_HK.json" with { type: "json" };

const tables: Record<string, Record<string, string>> = { zh_CN, zh_HK, en_US };
const keys = new Set(Object.values(tables).flatMap(Object.keys));

/** Keys written out in calls of the translators: `t("…")`, `i18n.tc('…')`, `$t("…")` in a template. */
function keysIn(source: string): string[] {
  const calls = source.matchAll(/(?<![\w-])\$?tc?\(\s*(["'`])((?:\\.|(?!\1)[^\\])*)\1/gs);
  return [...calls].map(([, , literal = ""]) => literal.replaceAll("\\n", "\n").replace(/\\(.)/gs, "$1"));
}

const placeholders = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort();

test("calls for translated texts are found in scripts and templates", () => {
  const source = `i18n.t("说\\"好\\"", { a }) + tc( 'a\\nb') ; format("no") <p :title="$t('标题')">{{ t("文") }}</p>`;
  expect(keysIn(source)).toEqual(['说"好"', "a\nb", "标题", "文"]);
});

test("every text that the code shows is translated", () => {
  const sources = globSync("src/**/*.{ts,vue}").filter((file) => !file.endsWith(".test.ts"));
  const missing = sources.flatMap((file) =>
    keysIn(readFileSync(file, "utf8"))
      .filter((key) => !keys.has(key))
      .map((key) => `${file}: ${key}`),
  );
  expect(missing).toEqual([]);
});

test.each(Object.entries(tables))("%s has every key, a text for it and its placeholders", (_, table) => {
  const wrong = [...keys].filter((key) => !table[key] || placeholders(table[key]).join() !== placeholders(key).join());
  expect(wrong).toEqual([]);
});

test("in simplified Chinese, each text is its own key", () => {
  expect(Object.entries(zh_CN).filter(([key, text]) => key !== text)).toEqual([]);
});

test("English texts contain no Chinese", () => {
  const chinese = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;
  expect(Object.values(en_US).filter((text) => chinese.test(text))).toEqual([]);
});
