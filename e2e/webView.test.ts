/** Foreign pages inside windows of the client. */
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import type { NewWebWindow, WebFrameMessage } from "../src/bridge/webView.ts";
import { colourAt, listWindows } from "./desktop.ts";
import { click, clickHolding, hold, movePointer, press } from "./input.ts";
import { pieceOf } from "./pieces.ts";
import { program } from "./programs.ts";
import { withoutServer } from "./situations.ts";
import { site as siteAt } from "./webSite.ts";
import type {} from "./webViewPage.ts";

const BOUNDS = { x: 100, y: 100, width: 900, height: 600 };
const MIDDLE = { x: 550, y: 400 };
/** The height of our own page above the views. */
const HEADER = 40;

let piece: { script: string; styles: string };

beforeAll(async () => {
  piece = await pieceOf("e2e/webViewPage.ts");
});

interface Answer {
  headers?: Record<string, string>;
  body?: string;
  /** The answer never ends, as if more data would follow. */
  isEndless?: boolean;
}

/** Starts a site on its own address and returns its origin. */
async function site(pages: Record<string, string | Answer>): Promise<string> {
  const server = createServer(({ url = "/" }, response) => {
    const page = pages[new URL(url, "http://site").pathname];
    const { headers, body, isEndless }: Answer = typeof page === "string" ? { body: page } : (page ?? {});
    response.writeHead(page === undefined ? 404 : 200, { "Content-Type": "text/html", ...headers });
    if (isEndless) response.write(body);
    else response.end(body);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.9", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.9:${(server.address() as AddressInfo).port}`;
}

/** Opens these addresses in views of a client's window and shows the first one. */
async function openViews(...urls: string[]): Promise<Page> {
  const { page } = await withoutServer();
  await page.evaluate((bounds) => ipcInvoke("invoke_main_window", { setBounds: bounds }), BOUNDS);
  await expect.poll(async () => (await listWindows())[0]?.bounds).toEqual(BOUNDS);
  await page.evaluate(piece.script);
  await page.evaluate((urls) => {
    globalThis.webView = openWebView(urls);
  }, urls);
  return page;
}

/** Resolves when the page has been painted. It takes clicks from then on. */
const painted = (page: Page) => run(page, "new Promise((seen) => requestAnimationFrame(() => setTimeout(seen, 50)))");

const told = (page: Page) => page.evaluate(() => webView.told.map(([, ...event]) => event));
const run = (page: Page, script: string) => page.evaluate((script) => webView.views[0]?.run(script), script);

test("a page can be loaded, left, and shown again by back and forward", async () => {
  const shop = await site({
    "/": `<title>Shop</title><link rel="icon" href="/sign.png"><a href="/cart" style="position: fixed; inset: 0">cart</a>`,
    "/cart": "<title>Cart</title>",
  });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => told(page)).toContainEqual(["faviconChanged", [`${shop}/sign.png`]]);
  // Title and icon come when the page names them.
  const steps = async () =>
    (await told(page)).map(([name]) => String(name)).filter((name) => !name.endsWith("Changed"));
  await expect.poll(steps).toEqual(["attached", "loadStarted", "committed", "ready", "loadFinished", "loadStopped"]);
  expect(await told(page)).toContainEqual(["titleChanged", "Shop"]);
  const state = () =>
    page.evaluate(() => {
      const [view] = webView.views;
      return [view?.currentUrl(), view?.title(), view?.canGoBack(), view?.canGoForward()];
    });
  expect(await state()).toEqual([`${shop}/`, "Shop", false, false]);
  expect(await run(page, "navigator.language")).toBe("zh-CN"); // the language in which sites answer

  await painted(page);
  await click(MIDDLE);
  await expect.poll(state).toEqual([`${shop}/cart`, "Cart", true, false]);
  await page.evaluate(() => webView.views[0]?.goBack());
  await expect.poll(state).toEqual([`${shop}/`, "Shop", false, true]);
  await page.evaluate(() => webView.views[0]?.goForward());
  await expect.poll(state).toEqual([`${shop}/cart`, "Cart", true, false]);
  expect(await run(page, "top === self")).toBe(true);
});

test("a page has the focus after a click on it, and the client's own shortcuts work there", async () => {
  const form = await site({ "/": "<input style='position: fixed; inset: 0'>" });
  const page = await openViews(`${form}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  const written = () => run(page, "document.querySelector('input').value");
  const hasKeys = (is: boolean) => expect.poll(() => run(page, "document.hasFocus()")).toBe(is);
  await painted(page);
  await click(MIDDLE);
  await hasKeys(true);
  await press("a", "b");
  await expect.poll(written).toBe("ab");

  await page.evaluate(() => {
    const field = document.createElement("input");
    field.id = "ours";
    field.style.cssText = "position: fixed; inset: 0 auto auto 0; width: 200px; z-index: 9999";
    document.body.append(field);
    ipcOn("onReloadBrowserShortcuts", () => webView.told.push([0, "F5"]));
    ipcOn("keyPassed", (key) => webView.told.push([0, key]));
  });
  await click({ x: BOUNDS.x + 50, y: BOUNDS.y + 10 });
  await hasKeys(false);
  await press("c");
  await expect.poll(() => page.locator("#ours").inputValue()).toBe("c");
  await movePointer(MIDDLE);
  await press("e", "f");
  await expect.poll(() => page.locator("#ours").inputValue()).toBe("cef");
  expect(await written()).toBe("ab");

  await press("i");
  await click(MIDDLE); // immediately afterwards
  await hasKeys(true);
  await press("d");
  await expect.poll(written).toMatch(/d/);
  expect(await page.locator("#ours").inputValue()).toBe("cefi");
  const scale = await run(page, "devicePixelRatio");
  await press("Control+Shift+=", "F5");
  await expect.poll(() => told(page)).toContainEqual(["F5"]);
  expect(await run(page, "devicePixelRatio")).toBe(scale);
  await press("g");
  await expect.poll(written).toMatch(/d.*g|g.*d/); // the browser has not loaded the page again
  const times = async (key: string) => (await told(page)).filter(([event]) => event === key).length;
  await press("Control+Tab", "Control+Tab");
  await expect.poll(() => times("nextTab")).toBe(2);
  // The next letters are meant for what these keys lead to, so they act before they are released.
  for (const [keys, key] of [
    ["Control+Tab", "nextTab"],
    ["F6", "textBox"],
  ] as const) {
    const before = await times(key);
    const released = hold(keys);
    await expect.poll(() => times(key), { timeout: 800 }).toBeGreaterThan(before);
    await released;
  }
});

test("a click inside a page does not take the focus from its field, so that lists of suggestions stay open", async () => {
  const form = {
    "/": `<input style="position: fixed; inset: 0 0 auto 0; height: 50%; width: 100%"
        oninput="choices.hidden = false" onblur="choices.hidden = true; told('left')">
      <div id="choices" hidden style="position: fixed; inset: 50% 0 0 0"
        onmousedown="event.preventDefault()" onclick="told('chosen')">
      <script>told = (what) => top.postMessage(what, "*")</script>`,
  };
  const elsewhere = await siteAt(form, 0, "127.0.0.10");
  const around = await site({
    "/": `<iframe src="${elsewhere.origin}/" style="position: fixed; inset: 0; width: 100%; height: 100%">`,
  });
  const page = await openViews(`${await site(form)}/`, `${around}/`);
  for (const index of [0, 1]) {
    await page.evaluate((index) => webView.show(index), index);
    const inView = (script: string) =>
      page.evaluate(([index, script]) => webView.views[index]?.run(script), [index, script] as const);
    await expect
      .poll(() => inView("[document.visibilityState, location.protocol, document.readyState].join()"))
      .toBe("visible,http:,complete");
    await inView(
      "heard = []; onmessage = ({ data }) => heard.push(data); new Promise((seen) => setTimeout(seen, 300))",
    );
    await click({ x: MIDDLE.x, y: MIDDLE.y - 50 });
    await expect.poll(() => inView("document.hasFocus()")).toBe(true);
    // On a busy machine the window manager can focus the window around the page a little later than the page itself.
    await inView("new Promise((over) => setTimeout(over, 300)).then(() => { heard = []; })");
    await press("a");
    await click({ x: MIDDLE.x, y: MIDDLE.y + 50 });
    await expect.poll(() => inView("heard")).toEqual(["chosen"]);
  }
});

test("a page's scripts can exchange messages with ours, each frame for itself", async () => {
  const other = await site({ "/": "<title>Frame</title>" });
  const app = await site({ "/": `<script>early = typeof MivoraJSBridge</script><iframe src="${other}/"></iframe>` });
  const page = await openViews(`${app}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadFinished"]);
  expect(await run(page, "early")).toBe("object");
  await page.evaluate(() => {
    setInterval(() => {
      for (const [, name, message] of webView.told.splice(0)) {
        if (name !== "message") continue;
        const { frame, args, origin } = message as WebFrameMessage;
        const { invokeSeq } = args[0] as { invokeSeq: number };
        webView.views[0]?.send(frame, "workbenchEvent", { cmdName: "invokeEnd", invokeSeq, invokeResult: origin });
      }
    }, 50);
  });
  const answer = "new Promise((answered) => MivoraJSBridge.invoke('who', {}, answered))";
  expect(await run(page, answer)).toBe(app);
  expect(await run(page, "Object.keys(globalThis).filter((name) => name.startsWith('frame-'))")).toEqual([]);
});

/** Opens a green dialog of ours in the middle of the window. */
const showDialog = (page: Page) =>
  page.evaluate(() => {
    const dialog = document.createElement("dialog");
    dialog.style.cssText = "width: 200px; height: 100px; background: #00ff00; border: 0";
    document.body.append(dialog);
    dialog.showModal();
  });

test("a hidden page keeps its state, and our dialogs are shown above pages", async () => {
  const blue = await site({ "/": "<body style='background: #0000ff'><input>" });
  const red = await site({ "/": "<body style='background: #ff0000'>" });
  const page = await openViews(`${blue}/`, `${red}/`);
  await expect.poll(() => colourAt(MIDDLE)).toBe("#0000ff");
  await run(page, "void (document.querySelector('input').value = 'kept')");
  await page.evaluate(() => webView.show(1));
  await expect.poll(() => colourAt(MIDDLE)).toBe("#ff0000");
  await page.evaluate(() => webView.show(0));
  await expect.poll(() => colourAt(MIDDLE)).toBe("#0000ff");
  expect(await run(page, "document.querySelector('input').value")).toBe("kept");

  await showDialog(page);
  await expect.poll(() => colourAt(MIDDLE)).toBe("#00ff00");
  expect(await colourAt({ x: MIDDLE.x, y: BOUNDS.y + 100 })).toBe("#0000ff");
  await page.evaluate(() => document.querySelector("dialog")?.remove());
  await expect.poll(() => colourAt(MIDDLE)).toBe("#0000ff");
});

test.for(["webview", "side"] as const)(
  'a page in the session "%s" can fill the screen, with our dialogs above it, until Escape is pressed',
  async (session) => {
    const film = await site({
      "/": `<body style="background: #0000ff" onclick="document.documentElement.requestFullscreen()">`,
    });
    const page = await openViews();
    await page.evaluate(() => ipcInvoke("invoke_main_window", { setResizable: true }));
    await page.evaluate(
      ([url, session]) => {
        globalThis.webView = openWebView([url], session);
      },
      [`${film}/`, session] as const,
    );
    await expect.poll(() => colourAt(MIDDLE)).toBe("#0000ff");
    await painted(page);
    await click(MIDDLE);
    const corners = async () => [await colourAt({ x: 5, y: 5 }), await colourAt({ x: 1910, y: 1070 })];
    await expect.poll(corners).toEqual(["#0000ff", "#0000ff"]);
    await showDialog(page);
    await expect.poll(() => colourAt({ x: 960, y: 540 })).toBe("#00ff00");
    await page.evaluate(() => document.querySelector("dialog")?.remove());
    await press("Escape");
    await expect.poll(corners).not.toContain("#0000ff");
    expect(await colourAt(MIDDLE)).toBe("#0000ff");
  },
);

test("a form can be posted into a new window, and addresses of other programs are reported, not opened", async () => {
  const shop = await site({
    "/": `<form method="post" action="/order" target="_blank"><input name="what" value="tea">
      <button style="position: fixed; inset: 0">order</button></form>`,
    "/pay": `<button style="position: fixed; inset: 0" onclick="open('/card#new', 'Card', 'width=400,height=300')">`,
    "/mail": `<a href="mailto:lin@example.com" style="position: fixed; inset: 0">write</a>`,
  });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  await click(MIDDLE);
  const body = Buffer.from("what=tea").toString("base64");
  const post = { body, contentType: "application/x-www-form-urlencoded", origin: shop };
  const opened = (wanted: Partial<NewWebWindow>) => ["newWindow", expect.objectContaining(wanted)];
  await expect.poll(() => told(page)).toContainEqual(opened({ url: `${shop}/order`, post, opener: `${shop}/` }));

  await page.evaluate((url) => webView.views[0]?.load(url), `${shop}/pay`);
  await expect.poll(() => told(page)).toContainEqual(["committed", `${shop}/pay`]);
  await painted(page);
  await click(MIDDLE);
  const wants = { title: "Card", width: 400, height: 300 };
  await expect.poll(() => told(page)).toContainEqual(opened({ url: `${shop}/card#new`, wants }));

  await page.evaluate((url) => webView.views[0]?.load(url), `${shop}/mail`);
  await expect.poll(() => told(page)).toContainEqual(["committed", `${shop}/mail`]);
  await painted(page);
  await click(MIDDLE);
  await expect.poll(() => told(page)).toContainEqual(["willNavigate", "mailto:lin@example.com", true, shop]);
  expect(await run(page, "location.pathname")).toBe("/mail");
});

test("a link opens beside its page by the middle button, and with Ctrl or Shift held", async () => {
  const shop = await site({ "/": `<a href="/cart#new" style="position: fixed; inset: 0">cart</a>` });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  const opened = async () => (await told(page)).filter(([name]) => name === "newWindow");
  const wanted = ["newWindow", { url: `${shop}/cart#new`, opener: `${shop}/` }];
  await click(MIDDLE, 2);
  await expect.poll(opened).toEqual([wanted]);
  for (const [at, key] of ["Control", "Shift"].entries()) {
    await clickHolding(key, MIDDLE);
    await expect.poll(opened).toHaveLength(at + 2);
  }
  expect(await run(page, "location.pathname")).toBe("/");
});

test("a link opens beside its page also where a service worker answers, and its page does not run unseen", async () => {
  const worker = `onfetch = (event) => event.respondWith(fetch(event.request))`;
  const script = `navigator.serviceWorker.register("/worker.js").then(() => navigator.serviceWorker.ready)
    .then(({ active }) => { document.title = active.state; active.onstatechange = () => (document.title = active.state); })`;
  const shop = await site({
    "/": `<a href="/cart" style="position: fixed; inset: 0">cart</a><script>${script}</script>`,
    "/cart": `<script>new BroadcastChannel("carts").onmessage = ({ target }) => target.postMessage("here")</script>`,
    "/report": { headers: { "Content-Disposition": "attachment" }, body: "figures" },
    "/worker.js": { headers: { "Content-Type": "text/javascript" }, body: worker },
  });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => run(page, "document.title")).toBe("activated");
  await painted(page);
  await click(MIDDLE, 2);
  await expect.poll(() => told(page)).toContainEqual(["newWindow", { url: `${shop}/cart`, opener: `${shop}/` }]);
  const unseen = `new Promise((heard) => {
    const carts = new BroadcastChannel("carts");
    carts.onmessage = () => heard(true);
    carts.postMessage("anybody?");
    setTimeout(heard, 500, false);
  })`;
  await expect.poll(() => run(page, unseen)).toBe(false);

  await run(page, "document.querySelector('a').href = '/report'");
  await click(MIDDLE, 2);
  await expect.poll(() => told(page)).toContainEqual(["newWindow", { url: `${shop}/report`, opener: `${shop}/` }]);
});

test.for([
  ["a field", "", [true, true, true]],
  ["a field that can only be read", "readonly", [false, true, false]],
] as const)("a right click on selected text in %s offers what can be done there", async ([, attribute, enabled]) => {
  const field = `<textarea ${attribute} style="position: fixed; inset: 0; font-size: 99px">${"4711 ".repeat(99)}</textarea>`;
  const form = await site({ "/": field });
  const page = await openViews(`${form}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  await run(page, "document.querySelector('textarea').select()");
  await click(MIDDLE, 3);
  const offered = async () =>
    (await told(page)).flatMap(([name, message]) => {
      if (name !== "message") return [];
      const [{ menuItems }] = (message as WebFrameMessage).args as [
        { menuItems: { role: string; enabled?: boolean }[] },
      ];
      return menuItems.map(({ role, enabled = true }) => [role, enabled]);
    });
  await expect.poll(offered).toEqual(["cut", "copy", "paste"].map((role, at) => [role, enabled[at]]));
});

/** Red, also when it is darkened by the browser's print dialog. */
const RED = /^#[1-9a-f].0000$/;
/** How the browser draws a page with the colour "lime" that waits for its new window. */
const DARKENED_LIME = "#00a600";

test.for([
  [
    "written by the page, which waits for its printing",
    "const w = window.open(''); w.document.write('<body bgcolor=red>'); w.print()",
  ],
  ["made by its script", "window.open(URL.createObjectURL(new Blob(['<body bgcolor=red>'], { type: 'text/html' })))"],
])("a new window with a document %s is moved into a view as it is", async ([, script]) => {
  const page = await openViews(
    `${await site({ "/": `<body bgcolor=lime><script>onclick = () => { ${script}; }</script>` })}/`,
  );
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await expect.poll(() => colourAt(MIDDLE)).toBe("#00ff00");
  await painted(page);
  await click(MIDDLE);
  const written = async () =>
    (await told(page)).flatMap(([name, wanted]) => (name === "newWindow" ? [(wanted as NewWebWindow).written] : []));
  const seen = new Set<string>();
  const look = async () => seen.add(await colourAt(MIDDLE));
  await expect.poll(() => look().then(written)).toHaveLength(1);
  expect([...seen]).not.toContain(DARKENED_LIME);
  const [view] = await written();
  await page.evaluate((view) => {
    webView.close();
    globalThis.webView = openWebView([""], "webview", view);
  }, view);
  await expect.poll(() => colourAt({ x: BOUNDS.x + 10, y: BOUNDS.y + BOUNDS.height - 10 })).toMatch(RED);
});

test("the side view has its own cookies and storage until it closes", async () => {
  const shop = await site({ "/": "<title>Shop</title><body style='background: #0000ff'>" });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  const leave = "localStorage.mine = document.cookie = 'kept=1; max-age=999'";
  const left = "[document.cookie, localStorage.length]";
  await run(page, leave);

  for (const _ of ["first", "after it has closed"]) {
    await page.evaluate((url) => {
      webView.close();
      globalThis.webView = openWebView([url], "side");
    }, `${shop}/`);
    await expect.poll(() => told(page)).toContainEqual(["titleChanged", "Shop"]);
    await expect.poll(() => colourAt({ x: MIDDLE.x, y: BOUNDS.y + 45 })).toBe("#0000ff");
    expect(await colourAt({ x: MIDDLE.x, y: BOUNDS.y + BOUNDS.height - 5 })).toBe("#0000ff");
    expect(await run(page, left)).toEqual(["", 0]);
    await run(page, leave);
  }
});

test("the browser's developer tools open in a window of their own", async () => {
  const page = await openViews(`${await site({ "/": "<title>Shop</title>" })}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  const tools = async () => (await listWindows()).filter(({ title }) => title.startsWith("DevTools"));
  for (const _ of ["at first", "for the page's next document"]) {
    await page.evaluate(() => webView.views[0]?.openDevTools());
    await expect.poll(tools).toHaveLength(1);
  }
  await page.evaluate(() => webView.views[0]?.closeDevTools());
  await expect.poll(tools).toEqual([]);
});

test("a page that cannot be loaded says why, and another one can be opened in its place", async () => {
  const there = await site({ "/": "<title>There</title>" });
  const page = await openViews("http://127.0.0.9:1/");
  const failure = (name: string, url: string) => ["loadFailed", { name, url }];
  await expect.poll(() => told(page)).toContainEqual(failure("ERR_UNSAFE_PORT", "http://127.0.0.9:1/"));
  await page.evaluate(() => webView.views[0]?.load("http://nowhere.invalid/"));
  await expect.poll(() => told(page)).toContainEqual(failure("ERR_NAME_NOT_RESOLVED", "http://nowhere.invalid/"));
  await page.evaluate((url) => webView.views[0]?.load(url), `${there}/`);
  await expect.poll(() => told(page)).toContainEqual(["titleChanged", "There"]);

  await page.evaluate(() => void webView.views[0]?.load("chrome://crash").catch(() => {}));
  await expect.poll(() => told(page)).toContainEqual(["crashed"]);
  await page.evaluate((url) => webView.views[0]?.load(url, { userAgent: "Browser/1" }), `${there}/`);
  await expect.poll(() => run(page, "document.title")).toBe("There");
});

test("a page can offer a file to be saved, and get one that the person chooses", async () => {
  const folder = mkdtempSync(join(tmpdir(), "saved-"));
  const headers = { "Content-Type": "application/zip", "Content-Disposition": "attachment; filename=report.zip" };
  const shop = await site({
    "/": `<a href="/report" style="position: fixed; inset: 0 0 50%">save</a>
      <input type="file" style="position: fixed; inset: 50% 0 0; width: 100%; height: 50%">`,
    "/report": { headers, body: "figures" },
  });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  program("zenity", `echo ${folder}/mine.zip`);
  await click({ x: MIDDLE.x, y: BOUNDS.y + 150 });
  await expect.poll(() => existsSync(`${folder}/mine.zip`)).toBe(true);
  expect(readFileSync(`${folder}/mine.zip`, "utf8")).toBe("figures");

  await click({ x: BOUNDS.x + 40, y: BOUNDS.y + 460 });
  await expect.poll(() => run(page, "document.querySelector('input').files[0]?.text()")).toBe("figures");
});

test("several files offered by one click are asked about one after the other", async () => {
  const folder = mkdtempSync(join(tmpdir(), "saved-"));
  const names = ["a.txt", "b.txt", "c.txt", "d.txt", "e.txt"];
  const handOut = `onclick = () => {
    for (const download of ${JSON.stringify(names)}) {
      const href = URL.createObjectURL(new Blob([download]));
      Object.assign(document.createElement("a"), { href, download }).click();
    }
  }`;
  const page = await openViews(`${await site({ "/": `<script>${handOut}</script>` })}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  program("zenity", `mktemp -u ${folder}/XXXXXX`);
  await click(MIDDLE);
  const saved = () => readdirSync(folder).map((file) => readFileSync(join(folder, file), "utf8"));
  await expect.poll(() => saved().toSorted()).toEqual(names);
});

/**
 * Drags data over our window, as another program does. The browser sends these events to our page, not to the foreign
 * one.
 */
async function dragOver(page: Page, { files = [], text }: { files?: string[]; text?: string }) {
  const devtools = await page.context().newCDPSession(page);
  const items = text === undefined ? [] : [{ mimeType: "text/plain", data: text }];
  const drag = (type: "dragEnter" | "dragOver" | "drop", x: number, y: number, dragOperationsMask = 1) =>
    devtools.send("Input.dispatchDragEvent", { type, x, y, data: { items, files, dragOperationsMask } });
  return {
    async enter(x: number, y: number) {
      await drag("dragEnter", x, y);
      await drag("dragOver", x, y);
    },
    drop: (x: number, y: number) => drag("drop", x, y),
    /** A drop that the page has not accepted arrives like this. */
    async leave(x: number, y: number) {
      await drag("dragOver", x, y, 0);
      await drag("drop", x, y, 0);
    },
  };
}

function fileCalled(name: string, content: string): string {
  const file = join(mkdtempSync(join(tmpdir(), "dropped-")), name);
  writeFileSync(file, content);
  return file;
}

test("a page is told of files that are dragged over it, and gets them when they are dropped", async () => {
  const script = `
    const hear = (name, heard) => window.addEventListener(name, heard);
    hear("dragenter", ({ dataTransfer }) => { document.title = "over with " + dataTransfer.types });
    hear("dragleave", () => { document.title = "left"; });
    hear("dragover", (event) => event.preventDefault());
    hear("drop", async (event) => {
      event.preventDefault();
      document.title = event.clientX + " " + (await event.dataTransfer.files[0].text());
    });`;
  const page = await openViews(`${await site({ "/": `<script>${script}</script>` })}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  const title = () => run(page, "document.title");
  const drag = await dragOver(page, { files: [fileCalled("report.txt", "figures")] });
  await drag.enter(200, 200);
  await expect.poll(title).toBe("over with Files");
  await drag.leave(200, 200);
  await expect.poll(title).toBe("left");
  await drag.enter(200, 200);
  await expect.poll(title).toBe("over with Files");
  await drag.drop(200, 200);
  await expect.poll(title).toBe("200 figures");
});

test("files and text can be dropped on fields of a page, but not beside them", async () => {
  const fields = `<style>* { margin: 0 } input { display: block; width: 100%; height: 100px }</style>
    <input type="file"><input id="text">`;
  const page = await openViews(`${await site({ "/": fields })}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  await painted(page);
  const inFields = () => run(page, "[document.querySelector('input').files[0]?.name, text.value, location.pathname]");
  async function dragTo(y: number, things: { files?: string[]; text?: string }) {
    const drag = await dragOver(page, things);
    await drag.enter(100, HEADER + y);
    await drag.drop(100, HEADER + y);
  }
  const [files, text] = [[fileCalled("report.txt", "figures")], "http://127.0.0.2/words"];
  await dragTo(50, { files });
  await expect.poll(inFields).toEqual(["report.txt", "", "/"]);
  await dragTo(150, { text });
  await expect.poll(inFields).toEqual(["report.txt", text, "/"]);
  for (const things of [{ files }, { text }]) {
    await dragTo(300, things);
    await painted(page);
    expect(await inFields()).toEqual(["report.txt", text, "/"]);
  }
});

test("a view that was opened only for a download closes with it, also if it is cancelled", async () => {
  const folder = mkdtempSync(join(tmpdir(), "saved-"));
  const headers = { "Content-Type": "application/zip" };
  const shop = await site({
    "/report": { headers, body: "figures" },
    "/film": { headers, body: "frames", isEndless: true },
  });
  program("zenity", `echo ${folder}/mine.zip`);
  const page = await openViews(`${shop}/film`);
  await page.getByRole("button", { name: "取消下载" }).click();
  await expect.poll(() => told(page)).toContainEqual(["closeAsked"]);
  await page.getByRole("progressbar").waitFor({ state: "detached" });
  expect(existsSync(`${folder}/mine.zip`)).toBe(false);

  await page.evaluate((url) => webView.views[0]?.load(url), `${shop}/report`);
  await expect.poll(() => existsSync(`${folder}/mine.zip`)).toBe(true);
  await expect.poll(async () => (await told(page)).filter(([name]) => name === "closeAsked")).toHaveLength(2);
});

test("no page can record the screen, not even after a click", async () => {
  const script = `
    const askForScreen = () => navigator.mediaDevices.getDisplayMedia().then(() => "seen", ({ name }) => name);
    addEventListener("click", async () => { document.title = await askForScreen(); });`;
  const page = await openViews(`${await site({ "/": `<title>Page</title><script>${script}</script>` })}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  expect(await run(page, "askForScreen()")).toMatch(/Error$/);
  await painted(page);
  await click(MIDDLE);
  await expect.poll(() => run(page, "document.title")).toMatch(/Error$/);
});

/** A header that makes the browser treat a page as one from another machine. */
const FROM_OUTSIDE = { "Content-Security-Policy": "treat-as-public-address" };

test("a page cannot reach servers of this machine or the client, and opens no windows by itself", async () => {
  const local = await siteAt({ "/": "secret" }, 0, "127.0.0.1");
  const { port } = new URL(local.origin);
  const body = "<body style='background: #ff0000'>";
  const page = await openViews(`${await site({ "/": { headers: FROM_OUTSIDE, body } })}/`);
  await expect.poll(() => told(page)).toContainEqual(["loadStopped"]);
  const failure = /TypeError|NotAllowedError/;
  const names = ["localhost", "127.0.0.1", "[::ffff:7f00:1]", hostname()].map((name) => `http://${name}:${port}/`);
  // Another user of the machine would get the cookies that the drive has set at this address.
  const neighbour = await siteAt({ "/": "secret" }, 0, "127.0.0.8");
  for (const address of [
    ...names,
    "https://app.invalid/index.html",
    "https://keeper.invalid/",
    "file:///etc/hostname",
  ]) {
    expect(await run(page, `fetch("${address}", { mode: "no-cors" }).then(() => "reached", String)`)).toMatch(failure);
  }
  expect(await run(page, "navigator.mediaDevices.getDisplayMedia().then(() => 'seen', String)")).toMatch(failure);
  expect(await run(page, "String(open('/'))")).toBe("null");
  // A new frame without a document could give the page access to our functions.
  const found = "Object.getOwnPropertyNames(document.body.appendChild(document.createElement('iframe')).contentWindow)";
  expect(await run(page, `${found}.filter((name) => /^(frame|guard|permission)-|^ipc|kelvo/.test(name))`)).toEqual([]);

  await run(page, "moveTo(0, 0), resizeTo(200, 200), new Promise((moved) => setTimeout(moved, 300))");
  expect(await colourAt(MIDDLE)).toBe("#ff0000");
  expect(await run(page, "location.href = 'file:///etc/hostname', location.protocol")).toBe("http:");
  await run(page, "location.href = 'mailto:lin@example.com'");
  await run(page, "document.body.innerHTML = '<textarea style=\"position: fixed; inset: 0\">'");
  await run(page, "document.body.firstChild.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }))");
  await painted(page);
  await click(MIDDLE, 3);
  const questions = async () => (await told(page)).filter(([name]) => name === "willNavigate" || name === "message");
  await expect.poll(questions).toHaveLength(2); // one for the first address and one for the click

  for (const address of [...names, `${neighbour.origin}/`]) {
    await page.evaluate((url) => webView.views[0]?.load(url), address);
    await expect.poll(() => told(page)).toContainEqual(["loadFailed", expect.objectContaining({ url: address })]);
  }
  expect([...local.asked, ...neighbour.asked]).toEqual([]);
});

test.for([
  ["message boxes without end", "for (;;) alert('again')"],
  ["an endless loop", "for (;;);"],
  ["a question before it is left", "onbeforeunload = (event) => event.preventDefault(); location.reload()"],
  ["titles and messages without end", "setInterval(() => MivoraJSBridge.invoke((document.title = Math.random()), {}))"],
])("our page is not blocked by %s, and the other page can still be closed", async ([, attack]) => {
  const page = await openViews(
    `${await site({ "/": `<button style="position: fixed; inset: 0; background: #ff0000" onclick="${attack}">` })}/`,
  );
  await expect.poll(() => colourAt(MIDDLE)).toBe("#ff0000");
  await painted(page);
  await click(MIDDLE);
  await page.evaluate(() => new Promise((passed) => setTimeout(passed, 500)));
  const start = performance.now();
  await page.evaluate(() => webView.close());
  await expect.poll(() => colourAt({ x: MIDDLE.x, y: BOUNDS.y + BOUNDS.height - 10 })).not.toBe("#ff0000");
  expect(performance.now() - start).toBeLessThan(3000);
});
