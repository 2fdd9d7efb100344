/*
 * Checks the translation tables against the source code and against each other. The tables are
 * read once, when the module loads, and the union of their keys is what the tests share. One
 * direction goes from the code to the tables: literal keys in translator calls must exist, and
 * Chinese strings in the renderer must be keys. The other compares the tables themselves for gaps,
 * placeholders and leftover Chinese. Source files are searched with regular expressions and paths
 * relative to the working directory, so the tests have to run from the root of the repository.
 */
import { globSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { LANGUAGES, type TranslationTable } from "../src/common/texts.ts";

const tables: Record<string, TranslationTable> = Object.fromEntries(
  Object.keys(LANGUAGES).map((locale) => [
    locale,
    JSON.parse(readFileSync(new URL(`files/lang/${locale}.json`, import.meta.url), "utf8")),
  ]),
);
const { zh_CN = {}, en_US = {} } = tables;
/**
 * The union over all tables, so that a key which only one language has shows up as missing in the
 * others.
 */
const keys = new Set(Object.values(tables).flatMap(Object.keys));

/** Keys written out in calls of the translators: `t("…")`, `i18n.tc('…')`, `$t("…")` in a template. */
function keysIn(source: string): string[] {
  // The lookbehind keeps the end of a longer name, as in format("no"), from counting as t("no").
  // Backslash pairs are consumed whole, so an escaped quote doesn't end the literal. Keys passed
  // in variables aren't found.
  const calls = source.matchAll(/(?<![\w-])\$?tc?\(\s*(["'`])((?:\\.|(?!\1)[^\\])*)\1/gs);
  // Line breaks have to be restored first: the second replacement would turn \n into a plain n.
  return [...calls].map(([, , literal = ""]) => literal.replaceAll("\\n", "\n").replace(/\\(.)/gs, "$1"));
}

/** Texts that other programs get, or that are compared with stored ones. */
const NOT_TRANSLATED = [
  "src/renderer/components/webView/scriptApi/callApis.ts",
  "src/renderer/lib/content/embeds.ts",
  "src/renderer/lib/conversation/conversationNames.ts",
  "src/renderer/lib/message/copiedWords.ts",
  "src/renderer/pages/debug/useConsole.ts",
];

/** Without comments. Of a component only its script: templates call the translator for each text. */
function scriptOf(file: string): string {
  const source = readFileSync(file, "utf8");
  const script = file.endsWith(".vue") ? (/<script[^>]*>(.*?)<\/script>/s.exec(source)?.[1] ?? "") : source;
  // A line comment must follow white space or start the line, so that the slashes of an address in
  // a string stay.
  return script.replace(/\/\*.*?\*\//gs, "").replace(/(^|\s)\/\/.*$/gm, "");
}

/** All strings with Chinese letters. */
const textsIn = (script: string): string[] =>
  [...script.matchAll(/(["'`])((?:\\.|(?!\1)[^\\\n])*\p{Script=Han}(?:\\.|(?!\1)[^\\\n])*)\1/gu)].map(([, , text]) =>
    text!.replaceAll("\\n", "\n"),
  );

/**
 * Distinct and sorted, so a translation may reorder or repeat them: "{b} of {a}" and "{a}: {b},
 * {b}" both give {a}, {b}.
 */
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

test("no Chinese text of a page goes past the tables", () => {
  // A template string with a translator call inside it is passed over here, since the test above
  // checks the key of that call.
  const goPast = globSync("src/renderer/**/*.{ts,vue}")
    .filter((file) => !file.endsWith(".test.ts") && !NOT_TRANSLATED.includes(file))
    .flatMap((file) => textsIn(scriptOf(file)).map((text) => [file, text] as const))
    .filter(([, text]) => !/\btc?\(/.test(text) && !keys.has(text));
  expect(goPast).toEqual([]);
});

test.each(Object.entries(tables))("%s has every key, a text for it and its placeholders", (_, table) => {
  // An empty text counts as missing too.
  const wrong = [...keys].filter((key) => !table[key] || placeholders(table[key]).join() !== placeholders(key).join());
  expect(wrong).toEqual([]);
});

test("in simplified Chinese, each text is its own key", () => {
  expect(Object.entries(zh_CN).filter(([key, text]) => key !== text)).toEqual([]);
});

test("English texts contain no Chinese", () => {
  // The Han script doesn't include punctuation, so the two ranges add marks such as 。 and
  // full-width forms such as ，.
  const chinese = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;
  expect(Object.values(en_US).filter((text) => chinese.test(text))).toEqual([]);
});
