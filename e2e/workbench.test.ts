/** The organisation's applications in tabs. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { Point } from "../src/bridge/geometry.ts";
import type { Writer } from "../src/engine/data/database.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn } from "./app.ts";
import { messages, openChat, TOGETHER } from "./chatting.ts";
import { hasKeys, pageOf, theWindow, titles } from "./childWindows.ts";
import { askToClose } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab as entry } from "./frame.ts";
import { click, doubleClick, overlap, press } from "./input.ts";
import { listeningBrowser } from "./programs.ts";
import { signedIn } from "./situations.ts";
import { clickIn } from "./tabPages.ts";
import { talkingSite } from "./talkingSite.ts";
import { type Site, site } from "./webSite.ts";

/** Adds applications named after the paths of their pages. An application without a path has a chat instead. */
const withApps =
  ({ origin }: Pick<Site, "origin">, ...names: string[]) =>
  (organisation: Organisation) =>
    organisation.commit((change) => {
      change.run`INSERT INTO app_groups (id, name, place) VALUES (70, '', -1)`;
      for (const [at, name] of names.entries()) {
        const address = name.startsWith("/") ? origin + name : "";
        change.run`INSERT INTO apps (id, agent, app_group, place, name, description, icon, home_url)
          VALUES (${7000 + at}, ${3_007_000 + at}, 70, ${at}, ${name}, '', '', ${address})`;
      }
    });

/** A text field whose page reports to its site what is typed and that it is being closed. */
const field = (title: string) => `<title>${title}</title><style>* { margin: 0 }</style>
  <textarea style="width: 100%; height: 200px" onclick="fetch('/clicked')"
    oninput="fetch('/typed', { method: 'POST', body: value })"></textarea>
  <script>onbeforeunload = () => navigator.sendBeacon("/leaving" + location.pathname);
    onpagehide = () => navigator.sendBeacon("/left" + location.pathname);</script>`;

const tabs = (window: Page) => window.getByRole("tab").allInnerTexts();
const current = (window: Page) => window.getByRole("tab", { selected: true }).innerText();
const tab = (window: Page, name: string) => window.getByRole("tab", { name, exact: true });
/** The button of an application on the first page of the workbench. */
const appButton = (page: Page, name: string) => page.getByRole("tabpanel").getByRole("button", { name, exact: true });

async function openApp(page: Page, name: string): Promise<void> {
  await tab(page, "工作台").click();
  await appButton(page, name).click();
  await expect.poll(() => current(page)).toBe(name);
}

/** The middle of the element on the display. */
async function middleOf(element: Locator): Promise<Point> {
  const { x, y, width, height } = (await element.boundingBox())!;
  const [left, top] = await element.page().evaluate(() => [screenX, screenY] as const);
  return { x: left + x + width / 2, y: top + y + height / 2 };
}

async function clickInPage(window: Page): Promise<void> {
  const { x, y } = await middleOf(window.getByRole("toolbar", { name: "网页" }).locator("visible=true"));
  await click({ x, y: y + 70 });
}

/**
 * Clicks and types until the site has received it. A page takes no clicks before it has been painted, and it does not
 * report that.
 */
async function type(window: Page, key: string, { asked }: Site, then: string): Promise<void> {
  const clicks = () => asked.filter((path) => path === "/clicked").length;
  const before = clicks();
  await eventually(async () => {
    await clickInPage(window);
    await expect.poll(clicks, { timeout: 1000 }).toBeGreaterThan(before);
  });
  await press(key);
  await expect.poll(() => asked).toContain(`POST /typed ${then}`);
}

/** Presses the key until the site has received it, because the page gets the focus with a delay. */
const typeOn = (key: string, { asked }: Site) =>
  eventually(async () => {
    await press(key);
    const hasArrived = () => asked.some((path) => path.startsWith("POST /typed x") && path.endsWith(key));
    await expect.poll(hasArrived, { timeout: 1000 }).toBe(true);
  });

/** Whether the site was asked for this page. The sign-in adds parameters to the address. */
const isAsked = ({ asked }: Site, path: string) => asked.some((address) => address.startsWith(`${path}?`));

test("there are ten tabs at most, hidden pages keep their state, and the last closed tab can be reopened", async () => {
  const chats = ["c1", "c2", "c3", "c4", "c5", "c6", "c7"];
  const apps = await site({ "/a": field("A"), "/b": field("B"), "/clicked": "", "/typed": "" });
  const { app, page } = await signedIn({ change: withApps(apps, "/a", "/b", ...chats, "more") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await type(page, "x", apps, "x");
  await openApp(page, "/b");
  await expect.poll(() => isAsked(apps, "/b")).toBe(true);
  for (const name of chats) await openApp(page, name);
  await tab(page, "工作台").click();
  await appButton(page, "more").click();
  await page.getByText("最多打开10个标签页").waitFor();
  expect(await tabs(page)).toEqual(["工作台", "/a", "/b", ...chats]);

  await tab(page, "/b").click();
  await tab(page, "/b").getByRole("button", { name: "关闭标签页" }).click();
  await expect.poll(() => current(page)).toBe("c1");
  await expect.poll(() => apps.asked).toContain("POST /left/b");
  await expect.poll(() => apps.asked).toContain("POST /leaving/b");
  await press("Control+w");
  await expect.poll(() => current(page)).toBe("c2");
  await press("Control+Shift+t");
  await expect.poll(() => current(page)).toBe("c1");

  await tab(page, "c4").click();
  await doubleClick(await middleOf(tab(page, "c4").getByRole("button", { name: "关闭标签页" })));
  await expect.poll(() => tabs(page)).toEqual(["工作台", "/a", "c2", "c3", "c5", "c6", "c7", "c1"]);

  await tab(page, "/a").click();
  await typeOn("y", apps);
  await entry(page, "消息").click();
  await entry(page, "工作台").click();
  await typeOn("w", apps);
  const conversations = page.getByRole("listbox", { name: "会话列表" });
  await press("Control+Tab");
  await conversations.waitFor();
  await press("Control+Shift+Tab");
  await typeOn("v", apps);
  const search = page.getByRole("dialog").locator("input:focus");
  await overlap("Control+n", async () => {
    await search.waitFor();
    await press("h");
  });
  await expect.poll(() => search.inputValue()).toContain("h");
  await press("Escape", "Escape");
  await search.waitFor({ state: "detached" });
  const header = page.getByRole("toolbar", { name: "网页" }).locator("visible=true");
  await click(await middleOf(header), 2); // takes the keys from the page; the first button would move the window
  await header.getByRole("button").last().focus();
  await press("Tab");
  await typeOn("z", apps);
  await press("F6"); // the key that leads to the text box
  await conversations.waitFor();
  await entry(page, "工作台").click();
  await tab(page, "/a").click({ button: "right" });
  await choose(app, "关闭其他标签页");
  await expect.poll(() => tabs(page)).toEqual(["工作台", "/a"]);
  expect(apps.asked).not.toContain("POST /left/a");
});

test("a workbench can move into its own window and returns unchanged when that is closed", async () => {
  const apps = await site({ "/a": field("A"), "/clicked": "", "/typed": "" });
  const { app, page } = await signedIn({ change: withApps(apps, "/a", "chat", "last") });
  const all = ["工作台", "/a", "chat", "last"];
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await type(page, "x", apps, "x");
  await openApp(page, "chat");
  await openApp(page, "last");
  await tab(page, "chat").click();

  const moveOut = async () => {
    await page.getByRole("button", { name: "在独立窗口打开" }).first().dblclick(); // the second click must change nothing
    const window = await eventually(() => pageOf(app, "chat"));
    await expect.poll(() => tabs(window)).toEqual(all);
    expect(await current(window)).toBe("chat");
    await expect.poll(() => page.url()).toContain("#/home/message");
    return window;
  };
  const window = await moveOut();
  await entry(page, "工作台").click();
  expect(page.url()).toContain("#/home/message");
  expect(await titles()).toHaveLength(2);
  await tab(window, "/a").click();
  await type(window, "y", apps, "xy");
  await tab(window, "chat").click();
  await window.getByRole("button", { name: "退出独立窗口" }).dblclick();
  await expect.poll(() => tabs(page)).toEqual(all);
  expect(await current(page)).toBe("chat");
  await expect.poll(titles).toEqual(["Kelvo"]);

  await moveOut();
  await askToClose((await theWindow("chat")).id);
  await expect.poll(titles).toEqual(["Kelvo"]);
  expect(page.url()).toContain("#/home/message");
  await entry(page, "工作台").click();
  await expect.poll(() => tabs(page)).toEqual(all);
  await tab(page, "/a").click();
  await type(page, "z", apps, "xyz");
  // the page was neither closed nor loaded again
  expect(apps.asked.filter((path) => path.includes("/a"))).toHaveLength(1);
});

test("an application gets the keys in its own window, although the page of the next tab has taken them", async () => {
  const apps = await site({ "/a": field("A"), "/b": field("B"), "/clicked": "", "/typed": "" });
  const { app, page } = await signedIn({ change: withApps(apps, "/a", "/b") });
  await entry(page, "工作台").click();
  for (const name of ["/a", "/b"]) {
    await openApp(page, name);
    await type(page, "x", apps, "x");
  }
  const panel = page.getByRole("tabpanel").locator("visible=true");
  await click(await middleOf(panel.getByRole("button", { name: "在独立窗口打开" })));
  await hasKeys(await pageOf(app, "B"));
});

test("a page whose window closes during a request gets a failure as the answer", async () => {
  const talking = await talkingSite();
  const { app, page } = await signedIn({ change: withApps(talking, "/a") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await page.getByRole("button", { name: "在独立窗口打开" }).first().click();
  const window = await eventually(() => pageOf(app, "/a"));
  await window.getByRole("button", { name: "退出独立窗口" }).waitFor();
  await ask(page, "debug/disturb", { command: "workbench/exchangeSt", silent: true });
  const answer = talking.run("/a", `call("exchangeST", {})`);
  await expect.poll(() => callsOf(page, "workbench/exchangeSt")).toHaveLength(1);
  await window.getByRole("button", { name: "退出独立窗口" }).click();
  expect(await answer).toEqual({ err_msg: "exchangeST:fail" });
  await expect.poll(titles).toEqual(["Kelvo"]);
  expect(await talking.run("/a", `call("checkJsApi", { jsApiList: [] })`)).toMatchObject({ err_msg: "checkJsApi:ok" });
});

test("a site that does not answer blocks nothing, and a removed application leaves the workbench", async () => {
  const silent = createServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, "127.0.0.10", resolve));
  onTestFinished(() => {
    silent.closeAllConnections();
    silent.close();
  });
  const { port } = silent.address() as AddressInfo;
  const { app, page } = await signedIn({ change: withApps({ origin: `http://127.0.0.10:${port}` }, "/a", "chat") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await openApp(page, "chat");
  await tab(page, "/a").click();

  const organisation = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(() => organisation.close());
  const remove = (name: string) =>
    organisation.commit((change) => {
      change.run`UPDATE apps SET is_on = 0 WHERE name = ${name}`;
      change.announce("appsChanged", {});
    });
  await tab(page, "/a").click({ button: "right" });
  remove("/a");
  await page.getByText("该应用已停用，请联系公司管理员").waitFor();
  await expect.poll(() => tabs(page)).toEqual(["工作台", "chat"]);
  await choose(app, "关闭其他标签页"); // the menu is still open
  await sleep(500);
  expect(await tabs(page)).toEqual(["工作台", "chat"]);
  await tab(page, "工作台").click();
  await expect.poll(() => appButton(page, "/a").count()).toBe(0);

  await tab(page, "chat").click({ button: "right" });
  remove("chat");
  await expect.poll(() => tabs(page)).toEqual(["工作台"]);
  await choose(app, "关闭标签页");
  await sleep(500);
  expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"))).toBe(false);
});

test("pages of the organisation have buttons in the side bar, and open applications have tabs", async () => {
  const script = `const call = (name, params) => MivoraJSBridge.invoke(name, params);
    call("openEnterpriseApp", { agentid: "3007000", extended_param: "a=1" });`;
  const apps = await site({
    "/home": `<title>Home</title>`,
    "/portal": `<title>Portal</title><script>${script}</script>
      <a href="/out?target=out" style="display: block; height: 300px">Out</a>`,
    "/a": field("A"),
  });
  const outside = listeningBrowser();
  const set = (change: Writer, key: string, value: object) =>
    change.run`UPDATE policies SET value = ${JSON.stringify(value)} WHERE key = ${key}`;
  const { app, page } = await signedIn({
    change(organisation) {
      withApps(apps, "/a", "/home", "/portal")(organisation);
      organisation.commit((change) => {
        set(change, "webWorkbench", { appId: "7001", content_url: "" });
        set(change, "tabApp", { show: true, appId: "7002", content_url: "", tab_title: "门户" });
      });
    },
  });
  await entry(page, "门户").click();
  await expect.poll(() => tabs(page)).toEqual(["门户", "/a"]);
  await expect.poll(() => apps.asked.some((path) => path.startsWith("/a?a=1"))).toBe(true);

  await tab(page, "门户").click();
  await eventually(async () => {
    await clickInPage(page);
    await expect.poll(outside, { timeout: 1000 }).toBe(`${apps.origin}/out?target=out`);
  });
  await expect.poll(() => page.url()).toContain("#/home/message");
  const before = apps.asked.length;
  await entry(page, "门户").click();
  await expect.poll(() => apps.asked.slice(before).some((path) => path.startsWith("/portal"))).toBe(true);
  // otherwise the script would open the page in whatever tab is active by then
  await expect.poll(() => current(page)).toBe("/a");

  await entry(page, "工作台").click();
  await expect.poll(() => isAsked(apps, "/home")).toBe(true);
  const row = page.locator("[role=toolbar]:visible").first();
  await row.getByRole("button", { name: "在独立窗口打开" }).click();
  const window = await eventually(() => pageOf(app, "Home"));
  await expect.poll(() => tabs(window)).toEqual(["工作台"]);
  await entry(page, "门户").click();
  await entry(page, "工作台").click();
  expect(page.url()).toContain("tabH5AppInline");
  await window.getByRole("tab").click();
  await press("Control+w");
  await expect.poll(titles).toEqual(["Kelvo"]);
  await entry(page, "工作台").click();
  await expect.poll(() => page.url()).toContain("h5WorkbenchInline");
  await expect.poll(() => tabs(page)).toEqual(["工作台"]);
});

test("a page leads an application to one document after another, and the one in sight is copied and forwarded", async () => {
  let isWanted = false;
  const apps = await talkingSite(
    { "/list": " ", "/app": " ", "/next": " " },
    {
      handle({ url }, response) {
        if (!url?.startsWith("/app?id=3")) return false;
        isWanted = true;
        response.writeHead(204).end(); // the page before stays
        return true;
      },
    },
  );
  const { app, page } = await signedIn({ change: withApps(apps, "/list", "/app") });
  await entry(page, "工作台").click();
  await openApp(page, "/list");
  const tool = (name: string, window = page) =>
    window.getByRole("toolbar", { name: "网页" }).getByRole("button", { name, exact: true }).locator("visible=true");
  async function copied(window = page) {
    await tool("复制链接地址", window).click();
    return page.evaluate(() => ipcInvoke("read_clipboard"));
  }
  for (const id of [1, 2, 2]) {
    await apps.run("/list", `call("openEnterpriseApp", { agentid: "3007001", extended_param: "id=${id}" })`);
    await expect.poll(() => copied()).toBe(`${apps.origin}/app?id=${id}`);
    await tool("刷新").waitFor(); // the address is the new one before its page has come
    // Before a page is whole, the next one takes its place in the history.
    await expect.poll(() => apps.run("/app", "document.readyState")).toBe("complete");
    await apps.run("/app", "void setTimeout(() => { location.href = '/next' })");
    await expect.poll(() => copied()).toBe(`${apps.origin}/next`);
    await tool("刷新").waitFor();
  }

  await tool("后退").click();
  await expect.poll(() => copied()).toBe(`${apps.origin}/app?id=2`);
  await apps.run("/list", 'call("openEnterpriseApp", { agentid: "3007001", extended_param: "id=3" })');
  await expect.poll(() => isWanted).toBe(true);
  await expect.poll(() => copied()).toBe(`${apps.origin}/app?id=2`);
  await apps.run("/app", "void setTimeout(() => { location.href = '/next' })");

  await apps.run("/next", "document.title = '报价'");
  await tool("转发").click();
  const picker = page.getByRole("dialog", { name: "选择聊天" });
  await picker.getByText("陈志远").first().click();
  await apps.run("/next", "void setTimeout(() => { location.href = '/app' })");
  await apps.run("/app", "document.title");
  await picker.getByRole("button", { name: "确认", exact: true }).click();
  await page.getByText("已转发").waitFor();

  await tool("在独立窗口打开").click();
  const window = await eventually(() => pageOf(app, "Page"));
  for (const at of ["/next", "/app?id=2"]) {
    await tool("后退", window).click();
    await expect.poll(() => copied(window)).toBe(apps.origin + at);
  }
  await entry(page, "消息").click();
  await openChat(page, TOGETHER);
  await messages(page).filter({ hasText: "报价" }).waitFor();
});

test("an application gets keys, files, permissions and visibility as in a browser", async () => {
  const apps = await talkingSite({ "/a": `<div contenteditable style="height: 400px">text</div>`, "/b": " " });
  const { page } = await signedIn({ change: withApps(apps, "/a", "/b") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  const state = `navigator.permissions.query({ name: "camera" }).then(({ state }) =>
    [state, Notification.permission, typeof showOpenFilePicker, navigator.webdriver, document.visibilityState])`;
  expect(await apps.run("/a", state)).toEqual(["prompt", "default", "undefined", false, "visible"]);
  expect(await apps.run("/a", "navigator.userAgentData.brands.map(({ brand }) => brand)")).toContain("Chromium");

  await apps.run("/a", "heard = []; void (onkeydown = (event) => heard.push([event.key, event.defaultPrevented]))");
  await clickIn(page, apps, "/a");
  await press("Control+s", "Control+a", "Control+u");
  const written = `document.querySelector("u") && heard.filter(([key]) => key !== "Control")`;
  await expect
    .poll(() => apps.run("/a", written))
    .toEqual([
      ["s", false],
      ["a", false],
      ["u", false],
    ]);

  await tab(page, "工作台").click();
  await expect.poll(() => apps.run("/a", "document.visibilityState")).toBe("hidden");
  await tab(page, "/a").click();
  await expect.poll(() => apps.run("/a", "document.visibilityState")).toBe("visible");

  await openApp(page, "/b");
  await expect.poll(() => apps.run("/a", "document.visibilityState")).toBe("hidden");
  await apps.run("/a", "seen = []; void (document.onvisibilitychange = () => seen.push(document.visibilityState))");
  for (const [name, state] of [
    ["/a", "visible"],
    ["/b", "hidden"],
    ["/a", "visible"],
  ] as const) {
    await tab(page, name).click();
    await expect.poll(() => apps.run("/a", "document.visibilityState")).toBe(state);
  }
  expect(await apps.run("/a", "seen")).toEqual(["visible", "hidden", "visible"]);
});

test("windows that an application opens keep their address and name, and do not block it", async () => {
  const asked: string[] = [];
  const handle = ({ url = "" }) => asked.push(url) < 0;
  const apps = await talkingSite({ "/a": " " }, { handle });
  const { page } = await signedIn({ change: withApps(apps, "/a", "c1", "c2", "c3", "c4", "c5") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await openApp(page, "c1");
  /** Clicks in the application's page, which then runs the script. */
  async function clickFor(script: string) {
    await tab(page, "/a").click();
    await apps.run("/a", `void (onclick = () => { ${script} })`);
    await clickIn(page, apps, "/a");
  }

  const signed = "/voucher?code=P1&q=a%20b&flag&sig=~(1)";
  await clickFor(`window.open("${signed}")`);
  await expect.poll(() => asked).toContain(signed);
  await expect.poll(() => tabs(page)).toHaveLength(4);

  for (const step of [1, 2]) {
    await clickFor(`window.open("/step${step}", "steps")`);
    await expect.poll(() => asked.some((url) => url.startsWith(`/step${step}?code=`))).toBe(true);
    expect(await tabs(page)).toHaveLength(5);
  }

  for (const _ of ["opens", "comes to the front"]) {
    await clickFor(`bill = window.open("", "bill"); bill.document.title = "Bill"`);
    await expect.poll(() => current(page)).toBe("Bill");
    expect(await tabs(page)).toHaveLength(6);
  }
  await apps.run("/a", "bill.close()");
  await expect.poll(() => current(page)).toBe("/a"); // not the neighbour

  for (const name of ["c2", "c3", "c4", "c5"]) await openApp(page, name);
  await clickFor(`window.open("").document.title = "Tenth"`);
  await expect.poll(() => current(page)).toBe("Tenth");
  await clickFor(`window.open("").print()`);
  await page.getByText("最多打开10个标签页").waitFor();
  expect(await apps.run("/a", "1 + 1")).toBe(2);

  await apps.run("/a", "void (onclick = () => { for (;;); })");
  await clickInPage(page);
  await page.getByRole("dialog").getByRole("button", { name: "关闭网页" }).click();
  const before = asked.length;
  await page.getByRole("button", { name: "重新加载" }).click();
  await expect.poll(() => asked.slice(before).some((url) => url.startsWith("/a"))).toBe(true);
});

test("links and forms open new tabs also where a service worker answers for the site", async () => {
  const worker = `onactivate = (event) => event.waitUntil(clients.claim());
    onfetch = (event) => event.respondWith(fetch(event.request));`;
  const asked: string[] = [];
  const apps = await talkingSite(
    { "/a": `<form action="/pay" method="post" target="_blank"></form>` },
    {
      handle({ method, url = "" }, response) {
        asked.push(`${method} ${url}`);
        if (url === "/worker") response.writeHead(200, { "Content-Type": "text/javascript" }).end(worker);
        return url === "/worker";
      },
    },
  );
  const { page } = await signedIn({ change: withApps(apps, "/a") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await apps.run("/a", "void navigator.serviceWorker.register('/worker')");
  await expect.poll(() => apps.run("/a", "navigator.serviceWorker.controller !== null")).toBe(true);

  await apps.run("/a", "void (onclick = () => open('/link'))");
  await clickIn(page, apps, "/a");
  await expect.poll(() => tabs(page)).toHaveLength(3);
  await tab(page, "/a").click();
  await apps.run("/a", "void (onclick = () => document.forms[0].submit())");
  await clickIn(page, apps, "/a");
  await expect.poll(() => tabs(page)).toHaveLength(4);
  const answers = () => asked.filter((request) => request.startsWith("POST /pay"));
  await expect.poll(answers).toHaveLength(1);

  await tab(page, "/a").click();
  await apps.run(
    "/a",
    "document.forms[0].target = ''; void (onclick = () => setTimeout(() => document.forms[0].submit(), 500))",
  );
  await clickIn(page, apps, "/a");
  await expect.poll(answers).toHaveLength(2);
  await apps.run("/pay", "1");
  await page.getByRole("button", { name: "刷新" }).locator("visible=true").click();
  await page.getByRole("button", { name: "重新提交" }).waitFor();
  expect(answers()).toHaveLength(2);
});

test("the page in front has the keys after another tab has closed itself, in front or behind", async () => {
  const apps = await talkingSite();
  const { page } = await signedIn({ change: withApps(apps, "/a") });
  await entry(page, "工作台").click();
  await openApp(page, "/a");
  await apps.run("/a", "typed = ''; void (onkeydown = ({ key }) => { typed += key })");
  for (const [place, key] of [
    ["behind", "x"],
    ["in front", "y"],
  ] as const) {
    await apps.run("/a", "void addEventListener('click', () => open('/b'), { once: true })");
    await clickIn(page, apps, "/a");
    await apps.run("/b", "document.hasFocus()");
    if (place === "behind") {
      await tab(page, "/a").click();
      await clickIn(page, apps, "/a");
    }
    await apps.run("/b", "void setTimeout(close, 100)");
    await expect.poll(() => tabs(page)).toEqual(["工作台", "/a"]);
    await eventually(async () => {
      await press(key);
      expect(await apps.run("/a", "typed")).toContain(key);
    });
  }
});

test("the page in front has the keys after clicks on it, on its own tab and after tabs were closed by mouse", async () => {
  const apps = await talkingSite();
  const { page } = await signedIn({ change: withApps(apps, "/a", "/b", "/c") });
  await entry(page, "工作台").click();
  const hears = async (path: string, key: string) => {
    await eventually(async () => {
      await press(key);
      expect(await apps.run(path, "typed")).toContain(key);
    });
  };
  for (const path of ["/a", "/b", "/c"]) {
    await openApp(page, path);
    await apps.run(path, "typed = ''; void (onkeydown = ({ key }) => { typed += key })");
  }
  const cross = (path: string) => tab(page, path).getByRole("button", { name: "关闭标签页" });
  await click(await middleOf(tab(page, "/c")));
  await hears("/c", "x");
  await click(await middleOf(entry(page, "工作台")));
  await hears("/c", "w");
  await click(await middleOf(cross("/a")));
  await expect.poll(() => tabs(page)).toEqual(["工作台", "/b", "/c"]);
  await hears("/c", "y");
  await click(await middleOf(cross("/c")));
  await expect.poll(() => tabs(page)).toEqual(["工作台", "/b"]);
  await hears("/b", "z");

  const ring = page.locator("[role=tab]:focus-visible");
  await click(await middleOf(tab(page, "工作台")));
  await press("ArrowRight");
  await ring.and(tab(page, "/b")).waitFor();
  await clickIn(page, apps, "/b");
  await ring.waitFor({ state: "detached" }); // it would say that the tab still has the keys
});

test("whoever comes back from an application's chat writes on in the earlier one", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await entry(page, "工作台").click();
  await appButton(page, "考勤打卡").first().click();
  await page.getByRole("heading", { level: 1, name: "考勤打卡" }).waitFor();
  await page.getByRole("log").waitFor();
  await entry(page, "消息").click();
  const box = page.getByRole("textbox", { name: "输入消息" });
  await box.and(page.locator(":focus")).waitFor();
  await press(..."on");
  await expect.poll(() => box.innerText()).toContain("on");
});
