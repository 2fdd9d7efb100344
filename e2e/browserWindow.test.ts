/** Web pages in windows and tabs of the client. */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, onTestFinished, test } from "vitest";
import { WatermarkScene } from "../src/common/codes/organisation.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { clickLast, WITH_RESERVE } from "./app.ts";
import { hasKeys, pageOf, theWindow, titles } from "./childWindows.ts";
import { askToClose, takeScreenshot } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { click, doubleClick, drag, press, roll } from "./input.ts";
import { dialogPage, signOut } from "./signIn.ts";
import { type Site, site } from "./webSite.ts";
import { read, type Written } from "./written.ts";

/** A page that reports to its site when it has been painted. It takes no clicks before that. */
const page = (title: string, content = "") => `<title>${title}</title><style>* { margin: 0 }</style><script>
  addEventListener("load", () => {
    requestAnimationFrame(() => setTimeout(() => fetch("/painted" + location.pathname), 50));
  });</script>${content}`;
/** A text field in the upper part of the page that reports clicks and typed text to its site. */
const FIELD = `<textarea style="width: 100%; height: 200px" onclick="fetch('/clicked')"
  oninput="fetch('/typed', { method: 'POST', body: value })"></textarea>`;

/** A text field whose page asks before it is closed with text in it. */
const ASKING_FIELD = `${FIELD}<script>
  onbeforeunload = (event) => document.querySelector("textarea").value && event.preventDefault();</script>`;

/** Opens a chat with links to these pages. Each link has the path as its text. */
async function withLinks({ origin }: Site, ...paths: string[]) {
  const links = paths.map((path) => `!link ${path}|Link|${origin}${path}`);
  const chat = await read(links.map((link) => (change) => contentWritten(change, link, [])));
  return { ...chat, open: (at: number) => chat.cards[at]!.dblclick() };
}

const tabs = (window: Page) => window.getByRole("tab").allInnerTexts();
const button = (window: Page, name: string) =>
  window.getByRole("button", { name, exact: true }).locator("visible=true");

/** Clicks with the display's own pointer, because this also moves the keyboard focus. */
async function clickTab(window: Page, name: string, at = 40): Promise<void> {
  const { x, y, height } = (await window.getByRole("tab", { name }).boundingBox())!;
  const [left, top] = await window.evaluate(() => [screenX, screenY] as const);
  await click({ x: left + x + at, y: top + y + height / 2 });
}

/** Clicks near the upper left corner of the visible page. */
async function clickInPage(window: Page, at = 50): Promise<void> {
  const { x, y, height } = (await window.getByRole("toolbar", { name: "网页" }).locator("visible=true").boundingBox())!;
  const [left, top] = await window.evaluate(() => [screenX, screenY] as const);
  await click({ x: left + x + at, y: top + y + height + 50 });
}

async function clickOnce(window: Page, { asked }: Site, path: string): Promise<void> {
  await button(window, "刷新").waitFor();
  await expect.poll(() => asked).toContain(`/painted${path}`);
  await clickInPage(window);
}

/** Clicks until the page has reported a click. */
async function clickField(window: Page, { asked }: Site, at?: number): Promise<void> {
  const clicks = () => asked.filter((path) => path === "/clicked").length;
  const before = clicks();
  await eventually(async () => {
    await clickInPage(window, at);
    await expect.poll(clicks, { timeout: 1000 }).toBeGreaterThan(before);
  });
}

test("links open in tabs of one window, and a page keeps typed text until its tab is closed", async () => {
  const docs = await site({ "/a": page("A", FIELD), "/b": page("B"), "/clicked": "", "/typed": "" });
  const { app, open } = await withLinks(docs, "/a", "/b");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await expect.poll(() => docs.asked).toContain("/a");
  await button(window, "刷新").waitFor();
  await clickField(window, docs);
  await press("x");
  await expect.poll(() => docs.asked).toContain("POST /typed x");

  await open(1);
  await expect.poll(() => tabs(window)).toEqual(["/a", "/b"]);
  await theWindow("/b");
  await clickTab(window, "/a");
  await clickField(window, docs, 150); // in the same place it would be a double click, which selects the word
  await press("y");
  await expect.poll(() => docs.asked).toContain("POST /typed xy");
  expect(docs.asked.filter((asked) => asked === "/a")).toHaveLength(1);
  await press("F6"); // leads out of the page
  await window.getByRole("tab", { name: "/a", selected: true }).and(window.locator(":focus")).waitFor();

  await clickTab(window, "/a", 80); // a second click in the same place would count as a double click and close the tab
  await eventually(async () => {
    await press("F5"); // the page gets the focus a moment after the click
    expect(docs.asked.filter((asked) => asked === "/a").length).toBeGreaterThan(1);
  });
  await press("Control+w");
  await expect.poll(() => tabs(window)).toEqual(["/b"]);
  await press("Control+Shift+t");
  await expect.poll(() => tabs(window)).toEqual(["/b", "/a"]);
  for (const name of ["/a", "/b"]) {
    await window.getByRole("tab", { name }).hover();
    await clickLast(window.getByRole("tab", { name }).getByRole("button", { name: "关闭标签页" }));
  }
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
});

test("a window that a page opens and writes itself becomes a tab beside it and gets the keys", async () => {
  const script = `<script>
    let bills = 0;
    onclick = () => {
      const [bill, name] = [window.open(""), "Bill " + ++bills];
      bill.document.write("<title>" + name + "</title>");
      bill.onkeydown = ({ key }) => fetch("/typed", { method: "POST", body: name + " " + key });
    };</script>`;
  const shop = await site({ "/shop": page("Shop", script), "/typed": "" });
  const { app, open } = await withLinks(shop, "/shop");
  await open(0);
  const window = await eventually(() => pageOf(app, "/shop"));
  const hears = (name: string, key: string) =>
    eventually(async () => {
      await press(key);
      expect(shop.asked).toContain(`POST /typed ${name} ${key}`);
    });
  await clickOnce(window, shop, "/shop");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Bill 1"]);
  await hears("Bill 1", "x");
  await clickTab(window, "/shop");
  await button(window, "刷新").waitFor();
  await clickInPage(window);
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Bill 1", "Bill 2"]);
  await hears("Bill 2", "y");
  await clickTab(window, "Bill 1");
  await hears("Bill 1", "z");
  await press("Control+w");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Bill 2"]);
});

test("a window that was opened empty and then led to an address can be opened again after it was closed", async () => {
  const script = `<script>
    onclick = () => {
      const bill = window.open("about:blank");
      setTimeout(() => (bill.location = "/bill"), 1000);
    };</script>`;
  const shop = await site({ "/shop": page("Shop", script), "/bill": page("Bill") });
  const { app, open } = await withLinks(shop, "/shop");
  await open(0);
  const window = await eventually(() => pageOf(app, "/shop"));
  await clickOnce(window, shop, "/shop");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Bill"]);
  await eventually(async () => {
    await press("Control+w"); // the page gets the focus a moment after it is shown
    await expect.poll(() => tabs(window), { timeout: 1000 }).toEqual(["/shop"]);
  });
  await press("Control+Shift+t");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Bill"]);
  expect(shop.asked.filter((asked) => asked === "/bill")).toHaveLength(2);
});

test.for([
  ["in its tab", "_self"],
  ["in a new tab", "_blank"],
] as const)("reloading the answer to a form %s asks before the form is sent again", async ([, target]) => {
  const form = `<form method="post" action="/order" target="${target}"><button name="cake" value="1" style="width: 100%; height: 200px">`;
  const shop = await site({ "/form": page("Form", form), "/order": page("Order") });
  const { app, open } = await withLinks(shop, "/form");
  await open(0);
  const window = await eventually(() => pageOf(app, "/form"));
  await clickOnce(window, shop, "/form");
  await expect.poll(() => shop.asked).toContain("/painted/order");
  const orders = () => shop.asked.filter((asked) => asked.endsWith("/order") || asked.endsWith("cake=1"));
  expect(orders()).toEqual(["POST /order cake=1", "/painted/order"]);

  const question = window.getByRole("dialog");
  await clickInPage(window);
  await eventually(async () => {
    await press("F5"); // the page gets the focus a moment after the click
    await question.waitFor({ timeout: 1000 });
  });
  await question.getByRole("button", { name: "取消" }).click();
  await button(window, "刷新").click();
  await question.waitFor();
  expect(orders()).toEqual(["POST /order cake=1", "/painted/order"]);
  await question.getByRole("button", { name: "重新提交" }).click();
  await expect.poll(orders).toEqual(["POST /order cake=1", "/painted/order", "POST /order cake=1", "/painted/order"]);

  // The client itself never starts this check, so the test does.
  await ask(app.mainPage(), "debug/pushEvent", { eventName: "renderSync/verifyRealName", eventData: {} });
  await expect.poll(() => orders().slice(4)).toEqual(["/order", "/painted/order"]);
  expect(await question.count()).toBe(0);
});

test("the person may take their time over a message box, but is asked about a page that hangs", async () => {
  const script = `<script>
    onclick = () => {
      onclick = () => { for (;;); };
      fetch("/answered", { method: "POST", body: prompt("Why?") });
      history.pushState(null, "", "/b");
    };</script>`;
  const docs = await site({ "/a": page("A", script), "/b": page("B"), "/answered": "" });
  const { app, open } = await withLinks(docs, "/a");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await clickOnce(window, docs, "/a");
  await sleep(13_000);
  await press("o", "k", "Enter");
  await expect.poll(() => docs.asked).toContain("POST /answered ok");
  const question = window.getByRole("dialog").filter({ hasText: "网页没有响应" });
  expect(await question.count()).toBe(0);
  await clickInPage(window);
  await question.waitFor();
  await press("Enter"); // may have been meant for the page
  await question.waitFor({ state: "hidden" });
  await clickInPage(window);
  await question.getByRole("button", { name: "关闭网页" }).click();
  await button(window, "重新加载").click();
  await expect.poll(() => docs.asked).toContain("/painted/b");
  await button(window, "复制链接地址").click();
  await expect.poll(() => window.evaluate(() => ipcInvoke("read_clipboard"))).toBe(`${docs.origin}/b`);
});

test("a page whose site answers late does not count as one that hangs", async () => {
  const late = createServer(() => {}).listen(0, "127.0.0.10"); // never answers
  onTestFinished(() => void late.close().closeAllConnections());
  await once(late, "listening");
  const { port } = late.address() as AddressInfo;
  const link = `<a href="http://127.0.0.10:${port}/" style="font-size: 200px">Link</a>`;
  const docs = await site({ "/a": page("A", link) });
  const { app, open } = await withLinks(docs, "/a");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  const isAsked = once(late, "request");
  await clickOnce(window, docs, "/a");
  await isAsked;
  await clickInPage(window);
  await sleep(12_000);
  expect(await window.getByRole("dialog").count()).toBe(0);
});

test("a page may remove a frame of another site whose message box is open, and keeps what was written", async () => {
  const frame = await site({ "/f": `<script>setTimeout(() => alert("Done"), 500);</script>` }, 0, "127.0.0.10");
  const script = `<script>
    function removeLater(frame) {
      setTimeout(() => {
        frame.remove();
        fetch("/removed");
      }, 3000);
    }</script>`;
  const content = `${FIELD}${script}<iframe src="${frame.origin}/f" onload="removeLater(this)"></iframe>`;
  const docs = await site({ "/a": page("A", content), "/removed": "", "/clicked": "", "/typed": "" });
  const { app, open } = await withLinks(docs, "/a");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await expect.poll(() => docs.asked).toContain("/removed");
  await clickField(window, docs);
  await press("x");
  await expect.poll(() => docs.asked).toContain("POST /typed x");
});

test("a page with unsaved input asks before it closes, however the person closes it", async () => {
  const docs = await site({ "/a": page("A", ASKING_FIELD), "/b": page("B"), "/clicked": "", "/typed": "" });
  const { app, open } = await withLinks(docs, "/a", "/b");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await clickField(window, docs);
  await press("x");
  await expect.poll(() => docs.asked).toContain("POST /typed x");
  const answer = (name: string) => window.getByRole("dialog").getByRole("button", { name }).click();
  await eventually(async () => {
    await roll("Control+w");
    await window.getByRole("dialog").waitFor({ timeout: 1000 });
  });
  await answer("取消");

  await open(1);
  await expect.poll(() => tabs(window)).toEqual(["/a", "/b"]);
  await askToClose((await theWindow("/b")).id);
  await answer("取消");
  expect(await window.getByRole("tab", { selected: true }).innerText()).toBe("/a"); // this page asks before it closes
  await askToClose((await theWindow("/a")).id);
  await answer("确定");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
});

test("a link that is opened during the question about other tabs stays when those are closed", async () => {
  const docs = await site({
    "/a": page("A", ASKING_FIELD),
    "/b": page("B"),
    "/c": page("C"),
    "/d": page("D"),
    "/clicked": "",
  });
  const { app, open } = await withLinks(docs, "/a", "/b", "/c", "/d");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await clickField(window, docs);
  await press("x");
  for (const at of [1, 2]) await open(at);
  await expect.poll(() => tabs(window)).toEqual(["/a", "/b", "/c"]);
  await window.getByRole("tab", { name: "/c" }).click({ button: "right" });
  await choose(app, "关闭其他标签页");
  await window.getByRole("dialog").waitFor();
  await open(3);
  await expect.poll(() => tabs(window)).toEqual(["/a", "/b", "/c", "/d"]);
  await window.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await expect.poll(() => tabs(window)).toEqual(["/c", "/d"]);
});

test("quitting or signing out asks for pages with unsaved input", async () => {
  const docs = await site({ "/a": page("Order", ASKING_FIELD), "/clicked": "", "/typed": "" });
  const { app, page: main, open } = await withLinks(docs, "/a");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await clickField(window, docs);
  await press("x");
  await expect.poll(() => docs.asked).toContain("POST /typed x");
  const question = async () => {
    const dialog = await dialogPage(app);
    await dialog.getByText("网页“Order”中填写的内容可能尚未保存").waitFor();
    await hasKeys(dialog);
    return dialog;
  };

  await press("Control+q");
  await question();
  await press("Enter");
  await clickField(window, docs);
  await press("y");
  await expect.poll(() => docs.asked).toContain("POST /typed xy");

  await signOut(main);
  await (await question()).getByRole("button", { name: "放弃内容" }).click();
  await main.locator("#accountInput").waitFor();
});

test("a window can be resized at its edge where a web page covers it", async () => {
  const docs = await site({ "/a": page("A") });
  const { app, open } = await withLinks(docs, "/a");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await button(window, "刷新").waitFor();
  const bounds = async () => (await theWindow("/a")).bounds;
  const { x, y, width, height } = await bounds();
  const edge = { x: x + width - 2, y: y + height / 2 };
  await drag(edge, { x: edge.x - 30, y: edge.y });
  await expect.poll(bounds).toEqual({ x, y, width: width - 30, height });
});

test("tabs move into up to three windows of their own with their typed text, and close at sign-out", async () => {
  const paths = ["/a", "/b", "/c", "/d"];
  const pages = Object.fromEntries(paths.map((path) => [path, page(path, FIELD)]));
  const docs = await site({ ...pages, "/clicked": "", "/typed": "" });
  const { app, page: main, open } = await withLinks(docs, ...paths);
  for (const at of paths.keys()) await open(at);
  const window = await eventually(() => pageOf(app, "/d"));
  await clickField(window, docs);
  await press("x");
  await expect.poll(() => docs.asked).toContain("POST /typed x");
  // The second click must neither bring the page back nor move the next tab.
  await button(window, "在独立窗口打开").dblclick({ delay: 200 });
  await expect.poll(() => tabs(window)).toHaveLength(3);
  const moved = await eventually(() => pageOf(app, "/d"));
  await clickField(moved, docs);
  await press("y");
  await expect.poll(() => docs.asked).toContain("POST /typed xy");
  expect(docs.asked.filter((asked) => asked === "/d")).toHaveLength(1);
  expect(await tabs(window)).toHaveLength(3);

  await button(window, "在独立窗口打开").click();
  await expect.poll(() => tabs(window)).toHaveLength(2);
  await eventually(async () => expect(await titles()).toHaveLength(4));
  await button(window, "在独立窗口打开").click();
  await window.getByText("最多只能打开3个独立窗口").waitFor();
  expect(await tabs(window)).toHaveLength(2);
  await button(window, "刷新").click();
  await button(window, "刷新").waitFor(); // the tab that has stayed shows its page

  await signOut(main);
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
});

test("the second click on the button that moves a page out presses no other one in its place, in neither window", async () => {
  const docs = await site({ "/a": page("A"), "/b": page("B") });
  const { app, page: main, open } = await withLinks(docs, "/a", "/b");
  for (const at of [0, 1]) await open(at);
  const window = await eventually(() => pageOf(app, "/b"));
  const place = (await button(window, "在独立窗口打开").boundingBox())!;
  const [x, y] = [place.x + place.width / 2, place.y + place.height / 2];
  await window.mouse.click(x, y);
  await expect.poll(() => tabs(window)).toEqual(["/a"]);
  const moved = await eventually(() => pageOf(app, "/b"));
  for (const page of [moved, window]) {
    await expect.poll(() => button(page, "收藏").boundingBox()).toEqual(place);
    await page.mouse.move(x, y);
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  }
  await button(window, "收藏").click();
  await window.getByText("已收藏").waitFor();
  expect(await callsOf(main, "conversation/collectMessages")).toHaveLength(1);
});

test("a slow double click that moves a page out presses nothing in the new window, which lies elsewhere", async () => {
  const docs = await site({ "/a": page("A"), "/b": page("B") });
  const links = ["/a", "/b"].map((path) => `!link ${path}|Link|${docs.origin}${path}`);
  const written = links.map(
    (link): Written =>
      (change) =>
        contentWritten(change, link, []),
  );
  const { app, page: main, cards } = await read(written, WITH_RESERVE);
  for (const card of cards) await card.dblclick();
  const window = await eventually(() => pageOf(app, "/b"));
  const { bounds } = await theWindow("/b");
  const aside = { ...bounds, x: bounds.x - 6 };
  await window.evaluate((bounds) => ipcInvoke("invoke_current_window", { setBounds: bounds }), aside);
  await expect.poll(async () => (await theWindow("/b")).bounds).toEqual(aside);
  await expect.poll(() => docs.asked).toContain("/painted/b");
  await doubleClick(await onScreen(button(window, "在独立窗口打开")), 0, 300);
  await expect.poll(() => tabs(window)).toEqual(["/a"]);
  await button(window, "收藏").click();
  await window.getByText("已收藏").waitFor();
  expect(await callsOf(main, "conversation/collectMessages")).toHaveLength(1);
});

test("the organisation's watermark lies over pages, also over those that forbid foreign pictures", async () => {
  const policy = `<meta http-equiv="Content-Security-Policy" content="img-src 'none'">`;
  // The watermark names the person, which is no matter of this site.
  const spy = `<script>
    const attach = Element.prototype.attachShadow;
    Element.prototype.attachShadow = function (how) {
      fetch("/read");
      return attach.call(this, how);
    };</script>`;
  const docs = await site({ "/a": page("A", policy + spy), "/read": "" });
  const { app, cards } = await read([
    (change) => {
      change.run`INSERT INTO switches VALUES ('watermarkScenes', ${String(WatermarkScene.OPEN_WEBVIEW_WATERMARKING)})`;
      return contentWritten(change, `!link /a|Link|${docs.origin}/a`, []);
    },
  ]);
  await cards[0]!.dblclick();
  const window = await eventually(() => pageOf(app, "/a"));
  await expect.poll(() => docs.asked).toContain("/painted/a");
  const header = (await window.getByRole("toolbar", { name: "网页" }).boundingBox())!;
  const [left, top] = await window.evaluate(() => [screenX, screenY] as const);
  const picture = join(app.dataDir, "page.png");
  const area = { left: left + 20, top: Math.ceil(top + header.y + header.height) + 20, width: 600, height: 300 };
  await eventually(async () => {
    await takeScreenshot(picture);
    const { channels } = await sharp(await sharp(picture).extract(area).toBuffer()).stats();
    // Light grey letters on the white page.
    expect(channels.slice(0, 3).map(({ min, max }) => [min > 220 && min < 250, max])).toEqual(
      Array(3).fill([true, 255]),
    );
  });
  expect(docs.asked).not.toContain("/read");
});

test("a page that is added to the favourites appears at once in their open window", async () => {
  const docs = await site({ "/a": page("A") });
  const { app, page: main, open } = await withLinks(docs, "/a");
  await tab(main, "收藏").click();
  await theWindow("收藏");
  const favourites = await pageOf(app, "收藏");
  await favourites.getByText("当前没有收藏").waitFor();
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await expect.poll(() => docs.asked).toContain("/painted/a");
  await button(window, "收藏").click();
  await favourites.getByRole("option").getByText("/a").waitFor();
});

test("a page that cannot be loaded says why, and loads when it is tried again", async () => {
  const docs = await site({});
  const port = Number(new URL(docs.origin).port);
  const silent = { origin: `http://127.0.0.10:${port}`, asked: [] };
  const { app, open } = await withLinks(silent, "/a");
  await open(0);
  const window = await eventually(() => pageOf(app, "/a"));
  await window.getByText("连接被拒绝").waitFor();
  if (process.env.LOOK) await takeScreenshot(`${process.env.LOOK}/error.png`);
  await button(window, "查看详情").click();
  await window.getByText("错误码：ERR_CONNECTION_REFUSED").waitFor();
  const { asked } = await site({ "/a": page("A") }, port, "127.0.0.10");
  await button(window, "重新加载").click();
  await expect.poll(() => asked).toContain("/a");
  await window.getByRole("alert").waitFor({ state: "detached" });
});

test("a page can open tabs beside itself, choose the buttons of its header and close its own tab", async () => {
  const script = `
    sessionStorage.step = "2";
    const tell = (answer) => fetch("/answer", { method: "POST", body: JSON.stringify(answer) });
    MivoraJSBridge.invoke("hideMenuItems", { menuList: ["menuItem:copyUrl"] });
    MivoraJSBridge.invoke("openUserProfile", { user: "x" }, tell);`;
  const shop = await site({
    "/shop": page(
      "Shop",
      `<form method="post" action="/order" target="_blank"><input type="hidden" name="id" value="7">
        <button style="width: 100%; height: 300px">Order</button></form><script>${script}</script><iframe src="/in">`,
    ),
    "/in": `<script>MivoraJSBridge.invoke("hideOptionMenu", {}, ({ errMsg }) => fetch("/" + errMsg))</script>`,
    "/order": page(
      "Order",
      `<form method="post" enctype="multipart/form-data" action="/photo" target="_blank">
        <input type="file" name="photo" hidden><button style="width: 100%; height: 300px">Photo</button></form>
        <script>
          const chosen = new DataTransfer();
          chosen.items.add(new File(["what is in it"], "photo.txt"));
          document.querySelector("input").files = chosen.files;
          fetch("/step", { method: "POST", body: sessionStorage.step });
        </script>`,
    ),
    "/photo": page("Photo", `<button style="width: 100%; height: 300px" onclick="window.close()">Close</button>`),
    "/answer": "",
    "/step": "",
  });
  const { app, open } = await withLinks(shop, "/shop");
  await open(0);
  const window = await eventually(() => pageOf(app, "/shop"));
  await expect.poll(() => shop.asked).toContain('POST /answer {"errMsg":"openUserProfile:fail"}');
  await expect.poll(() => shop.asked).toContain("/hideOptionMenu:fail");
  await expect.poll(() => button(window, "复制链接地址").count()).toBe(0);
  await button(window, "用系统默认浏览器打开").waitFor();
  await clickOnce(window, shop, "/shop");
  await expect.poll(() => shop.asked).toContain("POST /order id=7");
  await expect.poll(() => shop.asked).toContain("POST /step 2");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Order"]);
  await clickOnce(window, shop, "/order");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Order", "Photo"]);
  const photos = () => shop.asked.filter((asked) => asked.startsWith("POST /photo"));
  expect(photos()).toEqual([expect.stringContaining("what is in it")]);
  await clickOnce(window, shop, "/photo");
  await expect.poll(() => tabs(window)).toEqual(["/shop", "Order"]);

  await eventually(async () => {
    await press("Control+Shift+t"); // the focus returns a moment after the page has closed
    expect(shop.asked).toContain("/photo");
  });
  expect(photos()).toHaveLength(1);
  expect(shop.asked.filter((asked) => asked === "POST /order id=7")).toHaveLength(1);
});
