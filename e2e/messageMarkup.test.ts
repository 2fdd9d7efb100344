/**
 * The markup of messages: texts, links and search results. Only the browser's own parser can tell where they begin and
 * end.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { UserType } from "../src/common/codes/user.ts";
import type {} from "./messagePage.ts";
import { launchBrowser, scriptOf } from "./pieces.ts";

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.addScriptTag({ content: await scriptOf("e2e/messagePage.ts") });
});

afterAll(() => browser?.close());

const FACE = '<img class="message_item_emotion" src="a/span.png">';

test.each([
  ["in any case", ["ab"], "xAB ab", "x[AB] [ab]"],
  ["signs of patterns", ["a(b", "."], "a(b. ab", "[a(b][.] ab"],
  ["part of an escaped sign", ["lt", "amp"], "1 &lt; 2 &amp; 3", "1 &lt; 2 &amp; 3"],
  ["an escaped sign", ["<"], "1 &lt; 2", "1 [&lt;] 2"],
  ["what also stands in tags", ["span", "class"], `${FACE}span`, `${FACE}[span]`],
  ["nothing", [""], "a", "a"],
])("search hits: %s", async (_, words, markup, expected) => {
  const marked = await page.evaluate(([words, markup]) => messagePage.addSearchKeyTag(words, markup), [
    words,
    markup,
  ] as const);
  expect(marked.replace(/<span class="search_key_tag"[^>]*>(.*?)<\/span>/g, "[$1]")).toBe(expected);
});

/** The texts of the links in a message, and whether the message contains anything that can run. */
async function linksIn(texts: string[], senderType: UserType) {
  return page.evaluate(
    async ([texts, senderType]) => {
      const richMessage = texts.map((text) => ({ text }));
      const { msgStr } = await messagePage.postProcessRichMessage({ richMessage, senderType }, undefined, {
        isEnglishNameFirst: false,
      });
      const { content } = Object.assign(document.createElement("template"), { innerHTML: msgStr });
      return {
        links: [...content.querySelectorAll("[href]")].map((link) => link.textContent),
        pictures: [...content.querySelectorAll("img")].map((picture) => picture.className),
      };
    },
    [texts, senderType] as const,
  );
}

test.each<[what: string, texts: string[], senderType: UserType, links: string[], pictures: string[]]>([
  [
    "a person's link beside an emoji",
    ["see https://a.com 😀"],
    UserType.kNormal,
    ["https://a.com"],
    ["message_item_emotion_emoji"],
  ],
  ["an application's link in two pieces", ["see https://a.c", "om/b"], UserType.kApp, ["https://a.com/b"], []],
  ["an emoji inside an address", ['<a href="https://a.com/😀">x</a>'], UserType.kApp, ["x"], []],
  ["a picture typed in", ["<img src=x onerror=y>"], UserType.kNormal, [], []],
])("links and pictures in a message: %s", async (_, texts, senderType, links, pictures) => {
  expect(await linksIn(texts, senderType)).toEqual({ links, pictures });
});
