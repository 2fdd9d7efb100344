/** Texts of other people as markup. Only the browser's own parser can tell what they do. */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { UserType } from "../src/common/qzdefines.ts";
import type {} from "./linkPage.ts";
import { launchBrowser, scriptOf } from "./pieces.ts";

const ADDRESS = "https://app.invalid/";

let browser: Browser;
let page: Page;
/** All requests that the page has sent. */
let requests: string[];

beforeAll(async () => {
  const script = await scriptOf("e2e/linkPage.ts");
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.addInitScript({ content: script });
  await page.route("**/*", (route) => {
    const url = route.request().url();
    if (url === ADDRESS) return route.fulfill({ contentType: "text/html", body: "<!doctype html><main></main>" });
    requests.push(url);
    return route.fulfill({ status: 204 });
  });
});

afterAll(() => browser?.close());

beforeEach(async () => {
  requests = [];
  await page.goto(ADDRESS);
});

/** Shows a text inside our markup, and clicks and hovers every part of it. Returns all harmful effects. */
async function harmDone(text: string, isFiltered = true): Promise<unknown[]> {
  requests = [];
  const harm = await page.evaluate(
    async ([text, isFiltered]) => {
      const { escapeXSSHTML, converToLinkMsg } = linkPage;
      const markup = isFiltered ? escapeXSSHTML(text) + converToLinkMsg(`${text}<br />`, false) : text;
      const main = document.querySelector("main")!;
      linkPage.attacks = 0;
      main.innerHTML = `<b>${markup}</b><i title="">ours</i>`;
      const isOursWhole = main.lastElementChild?.outerHTML === '<i title="">ours</i>';
      for (const element of main.querySelectorAll<HTMLElement>("*")) {
        element.focus?.();
        for (const type of ["mouseover", "click"]) {
          element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
        }
      }
      await new Promise((resolve) => setTimeout(resolve, 50));
      return [...Array(linkPage.attacks).fill("attack"), ...(isOursWhole ? [] : ["damage"])];
    },
    [text, isFiltered] as const,
  );
  return [...harm, ...requests];
}

test.each([
  ["an event", "<img src=x onerror=attack()>"],
  ["an event of an element that may stay", "<div onclick=attack()>x</div>"],
  ["slashes for blanks", "<a/onclick=attack()//>x</a>"],
  ["line breaks for blanks", "<div\nonclick\n=\nattack()\n>x</div>"],
  ["mixed case", "<DiV oNcLiCk=attack()>x</dIv>"],
  ["a script address", '<a href="javascript:attack()">x</a>'],
  ["a coded address", '<a href="&#106;avascript&colon;attack&lpar;)">x</a>'],
  ["codes without semicolon", '<a href="&#0000106&#x61vascript:attack()">x</a>'],
  ["blanks in the address", '<a href=" &#1;java&Tab;scr\nipt:attack()">x</a>'],
  ["a percent-coded call", "<a href=javascript:%61ttack%28%29>x</a>"],
  ["a script that looks like a web address", "<a href=javascript://a.example/%0Aattack()>x</a>"],
  ["an anchor that replaces the page", '<a href="https://evil.example/">x</a>'],
  ["an address without scheme", '<a href="//evil.example/">x</a>'],
  ["a relative address", "<a href=evil.example><span>x</span></a>"],
  ["an anchor around what follows", '<a href="https://evil.example/">'],
  ["an end of what is around", "</b></main><i>"],
  ["an unfinished tag", "<img src=x onerror=attack() "],
  ["an unfinished attribute", '<img src=x onerror=attack() title="'],
  ["quotes that mean nothing", '<img """><img src=x onerror=attack()>">'],
  ["svg", "<svg><a href=javascript:attack()><text y=9>x</text></a></svg>"],
  ["svg that moves", "<svg><animate onbegin=attack() attributeName=x dur=1s>"],
  ["a style sheet", "<style>@import url(//evil.example/x.css)</style>"],
  ["a linked style sheet", "<link rel=stylesheet href=//evil.example/x.css>"],
  ["a style", "<div style=background:url(//evil.example/x.png)>x</div>"],
  ["a coded style", "<div style='background:u\\72l(//evil.example/x.png)'>x</div>"],
  ["a mouse pointer", "<div style='cursor:url(//evil.example/x.png),pointer'>x</div>"],
  ["a frame", "<iframe src=javascript:parent.attack()></iframe>"],
  ["a frame with its own text", "<iframe srcdoc='<script>parent.attack()</script>'></iframe>"],
  ["a data address", "<iframe src='data:text/html,<img src=https://evil.example/x.png>'></iframe>"],
  ["a form", "<form action=javascript:attack()><button>x</button></form>"],
  ["something that opens", "<details open ontoggle=attack()>x</details>"],
  ["a field that takes the focus", "<input autofocus onfocus=attack()>"],
  ["a sound", "<audio src=x onerror=attack()>"],
  ["a comment", "<!--><img src=x onerror=attack()>-->"],
  ["an element of raw text", '<noscript><p title="</noscript><img src=x onerror=attack()>">'],
  ["an emotion from elsewhere", '<img class="message_item_emotion" src="//evil.example/x.png">'],
  ["an emotion with an event", '<img class="message_item_emotion" src="x" onerror="attack()">'],
])("%s does no harm", async (_, text) => {
  expect(await harmDone(text)).toEqual([]);
  await expect.poll(() => harmDone(text, false), { message: "harmless anyway" }).not.toEqual([]);
});

test.each([
  ["a tag inside a tag", "<im<b>g src=x onerror=attack()>"],
  ["a tag inside a known tag", "<spa<div>n onclick=attack()>x</span>"],
  ["a zero byte in a name", "<img\0 src=x onerror=attack()><a\0 onclick=attack()>x</a>"],
  ["a zero byte in an address", '<a href="java\0script:attack()">x</a>'],
  ["a tag in a quote", '<span title="><img src=x onerror=attack()>">x</span>'],
  ["a tag in a tag's quote", "<span title='<img src=x onerror=attack()>'>x</span>"],
  ["a coded tag", "&lt;img src=x onerror=attack()&gt;<br />"],
  [
    "another reading the second time",
    '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=attack()&gt;">',
  ],
])("the filter removes %s", async (_, text) => {
  expect(await harmDone(text)).toEqual([]);
});

const EMOTION = '<img class="message_item_emotion" src="static/emotion/1@2x.png">';
const HIT = '<span class="search_key_tag" style="background-color: #fffb3c;color: #267EF0">x</span>';

test.each([
  ["text without tags", 'a &amp; "b" > c', 'a &amp; "b" > c'],
  ["an absent text", undefined, undefined],
  ["an unknown tag", "<b>你好</b>", "&lt;b&gt;你好&lt;/b&gt;"],
  ["no tag at all", "1 < 2, Li <li@a.example>", "1 &lt; 2, Li &lt;li@a.example&gt;"],
  ["a known tag with an event", '<div onclick="x()">a<BR/>b</div>', "<div>a<br>b</div>"],
  ["our own markup", EMOTION + HIT, EMOTION + HIT],
  ["an address that runs a script", '<a href="javascript:x()">x</a>', "<a>x</a>"],
  ["an address on this machine", '<a href="file:///etc/passwd">x</a>', "<a>x</a>"],
  ["a class that is not for others", '<div class="dialog" id="app">x</div>', "<div>x</div>"],
])("markup from outside: %s", async (_, text, markup) => {
  expect(await page.evaluate((text) => linkPage.escapeXSSHTML(text), text)).toBe(markup);
});

/** Returns the text with its links in square brackets. */
function linked(text: string, plain: boolean): Promise<string> {
  return page.evaluate(
    ([text, plain]) => {
      const main = document.querySelector("main")!;
      main.innerHTML = linkPage.converToLinkMsg(text, plain);
      for (const link of main.querySelectorAll(".span_link_msg")) {
        link.append(link.getAttribute("href") === link.textContent ? "]" : `: ${link.getAttribute("href")}]`);
        link.prepend("[");
      }
      return main.textContent;
    },
    [text, plain] as const,
  );
}

test.each([
  ["a host between words", "见 www.a.com 吧 <b>", "见 [www.a.com] 吧 <b>"],
  ["a sentence's end", "(https://a.example/x).", "([https://a.example/x])."],
  ["a host that may be a word", "a.cn a.cn/", "a.cn [a.cn/]"],
  ["six labels", "a.b.c.d.e.f.com", "a.[b.c.d.e.f.com]"],
  ["five numbers", "1.2.3.4.5", "[1.2.3.4].5"],
  ["an e-mail address", "an me@a.com", "an [me@a.com]"],
  ["e-mail addresses in one run", "to=me@a.com,you@b.com", "to=[me@a.com],[you@b.com]"],
  ["an e-mail address in an address", "http://10.0.0.1:80/?to=me@a.com", "[http://10.0.0.1:80/?to=me@a.com]"],
  ["an address that hides its host", "https://a.com@evil.com/x", "https://[a.com@evil.com]/x"],
  ["a program's address", "cabora://doc/1", "[cabora://doc/1]"],
  ["something like a character's name", "https://a.com/?a=1&copy=2&lt", "[https://a.com/?a=1&copy=2&lt]"],
])("links in a plain text: %s", async (_, text, expected) => {
  expect(await linked(text, true)).toBe(expected);
});

test.each([
  ["Chinese words in an address", "https://a.example/文档 x", "[https://a.example/文档] x"],
  ["quotation marks", '"https://a.com/x" <b>', '"[https://a.com/x]" <b>'],
  ["line breaks", "a<br>b.com/<br/>c", "a\n[b.com/]\nc"],
  ["an anchor", "<a href=https://a.com/?a=1&amp;b=2>x</a>", "[x: https://a.com/?a=1&b=2]"],
  ["an anchor without scheme", '<a href="a.com:81/x">x</a>', "[x: http://a.com:81/x]"],
  [
    "an anchor that names an address",
    '<a href="https://a.com/">b.com/</a> b.com/',
    "[b.com/: https://a.com/] [b.com/]",
  ],
])("links in a rich text: %s", async (_, text, expected) => {
  expect(await linked(text, false)).toBe(expected);
});

test("a link has the kinds of its conversation and of its sender as attributes", async () => {
  const conversation = { conversationId: "R:7" as ConversationId };
  const [plain, rich, anchor] = await page.evaluate(
    ([conversation, robot]) => [
      linkPage.converToLinkMsg("a.com/?a=1&b=2", true, conversation),
      linkPage.converToLinkMsg("a.com/", false, conversation, robot),
      linkPage.converToLinkMsg('<a href="https://a.com/" onclick="x()">x</a>', false, conversation, robot),
    ],
    [conversation, UserType.kRobot] as const,
  );
  expect(plain).toBe(
    '<span class="span_link_msg" style="color: #267EF0;cursor:pointer;" data-convtype="R" href="a.com/?a=1&b=2">a.com/?a=1&b=2</span>',
  );
  expect(rich).toBe(
    '<span class="span_link_msg" style="color: #006ef0;cursor:pointer;" data-convtype="R" href="a.com/">a.com/</span>',
  );
  expect(anchor).toBe(
    '<a href="https://a.com/" class="span_link_msg" style="color: #006ef0;cursor:pointer;" data-sendtype="7" data-convtype="R">x</a>',
  );
});

async function show(markup: string): Promise<void> {
  await page.evaluate((markup) => {
    document.querySelector("main")!.innerHTML = markup;
  }, markup);
}

const openedAddresses = () => page.evaluate(() => linkPage.opened);
const opening = (url: string) => ["open_external", { url }];

test.each([
  ["www.a.com", "http://www.a.com"],
  ["HTTPS://a.com/x", "HTTPS://a.com/x"],
  ["first.last@a.com", "mailto:first.last@a.com"],
  ["mailto://me@a.com", "mailto:me@a.com"],
  ["cabora://doc/1", "cabora://doc/1"],
  ["http://my-host.a.de:99999/x", "http://my-host.a.de"],
])("a click on %s opens %s", async (text, url) => {
  // Lists and search results filter a text a second time.
  await show(await page.evaluate((text) => linkPage.escapeXSSHTML(linkPage.converToLinkMsg(text, true)), text));
  await page.click(".span_link_msg");
  expect(await openedAddresses()).toEqual([opening(url)]);
});

test("a double click opens a link once, also if it contains other elements", async () => {
  await show(await page.evaluate(() => linkPage.escapeXSSHTML('<a href="https://a.com/"><span>x</span></a>')));
  await page.dblclick("span");
  expect(await openedAddresses()).toEqual([opening("https://a.com/")]);
  expect(requests).toEqual([]);
});

test("selecting text in a link or clicking it with another mouse button opens nothing", async () => {
  await show(await page.evaluate(() => linkPage.escapeXSSHTML('<div>words</div><a href="https://a.com/">x</a>')));
  await page.click("a", { button: "middle" });
  await page.evaluate(() => getSelection()!.selectAllChildren(document.querySelector("div")!));
  await page.dispatchEvent("a", "click");
  expect(await openedAddresses()).toEqual([]);
  expect([requests, page.context().pages().length]).toEqual([[], 1]);
});
