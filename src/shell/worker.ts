import type { ChildProcess } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import { type MessagePort, parentPort, workerData } from "node:worker_threads";
import type { Bounds, Display, Point, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import { FROM_HOST, PAGE_ORIGIN, SYNCHRONOUS_PATH, TO_HOST, toText } from "../common/wire.ts";
import { debuggingPortOf, openAnotherWindow, startBrowser } from "./browserProcess.ts";
import { centred, scaled } from "./displays.ts";
import { MenuSystem } from "./menuSystem.ts";
import { readPageFile } from "./pageFiles.ts";
import { PAGE_GUARD } from "./pageGuard.ts";
import type { OrderMessage, Orders, ReportMessage, Reports, WindowOrders, WorkerOptions } from "./protocol.ts";
import { WindowSystem, type XWindow } from "./windowSystem.ts";

/**
 * Drives the browser and the window system. Both want answers within milliseconds, which the host's own thread could
 * not promise while it works.
 */

interface Page {
  id: WindowId;
  window: XWindow;
  target: string;
  session: string;
  /** Script contexts of our own page; those of frames inside it are strangers. */
  ownContexts: Set<number>;
  canHear: boolean;
  unheard: string[];
  /** Where the page is about to go. It may go to our own pages only. */
  goesTo?: string;
  /** The host closes the window, so it is not asked. */
  mayClose: boolean;
}

const KEEPER_PATH = "/keeper.html";

function report<Name extends keyof Reports>(name: Name, ...args: Reports[Name]) {
  parentPort?.postMessage({ report: name, args } as ReportMessage);
}

const pages = new Map<WindowId, Page>();
const pageBy = (has: (page: Page) => boolean) => [...pages.values()].find(has);
const pageOfWindow = (window: XWindow | undefined) => pageBy((page) => page.window === window);
const pageOfSession = (session: string | undefined) => pageBy((page) => page.session === session);

// Connected before the browser starts, so that not even its first window is seen.
const connecting = WindowSystem.connect({
  changed: (window, state) => {
    const page = pageOfWindow(window);
    if (page) report("state", page.id, { ...state, bounds: toUnits(state.bounds) });
  },
  focused: (window) => report("focused", pageOfWindow(window)?.id),
  displaysChanged: async () => {
    if (scaleFactor === 0) return; // still starting
    knownDisplays = displays((keeper ?? [...pages.values()][0])?.session);
    report("displays", await knownDisplays);
  },
});
const options = await new Promise<WorkerOptions>((resolve) => (workerData as MessagePort).once("message", resolve));
const system = await connecting.catch((error) => {
  report("failed", `There is no display to open windows on: ${error.message}`);
  process.exit();
});

// An address of our own from the start: otherwise later windows would show an address bar.
const browser = startBrowser({ ...options, firstPage: `${PAGE_ORIGIN}${KEEPER_PATH}` });
const { devtools } = browser;

// ---------- Scale ----------

/** Under X11 the browser has one for all displays. Pages and the host count in its units, X in pixels. */
let scaleFactor = 0;
let knownDisplays: Promise<Display[]>;
const toPixels = <Given extends Size | Point | Partial<Bounds>>(given: Given) => scaled(given, scaleFactor);
const toUnits = <Given extends Point | Bounds>(given: Given) => scaled(given, 1 / scaleFactor);

async function displays(session: string | undefined): Promise<Display[]> {
  const [found, pixelRatio] = await Promise.all([system.displays(), pixelRatioOf(session)]);
  scaleFactor = pixelRatio;
  return found.map(({ id, bounds, workArea }) => ({
    id,
    bounds: toUnits(bounds),
    workArea: toUnits(workArea),
    scaleFactor,
  }));
}

/** The first page is just being replaced when the browser starts, and the question with it. */
async function pixelRatioOf(session: string | undefined): Promise<number> {
  const expression = { expression: "devicePixelRatio", returnByValue: true };
  for (let left = 100; ; left--) {
    try {
      const { result } = await devtools.send("Runtime.evaluate", expression, session);
      return Number(result.value);
    } catch (error) {
      if (left === 0) throw error;
      await sleep(5);
    }
  }
}

// ---------- Files and synchronous requests ----------

/** Pages of windows that are still being opened: their first document waits until the host can hear them. */
const waitingDocuments = new Map<string, { opened: Promise<void>; open: () => void }>();
function documentsOf(target: string) {
  let known = waitingDocuments.get(target);
  if (!known) {
    const { promise, resolve } = Promise.withResolvers<void>();
    known = { opened: promise, open: resolve };
    waitingDocuments.set(target, known);
  }
  return known;
}

const waitingPages = new Map<number, string>();
let lastRequest = 0;

devtools.on("Fetch.requestPaused", async ({ requestId, frameId, request, resourceType }) => {
  const { origin, pathname } = new URL(request.url);
  const ownWindow = pageBy((page) => page.target === frameId);
  if (origin !== PAGE_ORIGIN) {
    // Only documents of other origins come here. Our own windows never leave our pages.
    await devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  } else if (pathname === SYNCHRONOUS_PATH) {
    if (!ownWindow || request.method !== "POST") return answer(requestId, 403, {}, Buffer.alloc(0));
    const number = ++lastRequest;
    waitingPages.set(number, requestId);
    report("synchronous", ownWindow.id, "own", number, request.postData ?? "");
  } else {
    if (resourceType === "Document" && !ownWindow && pathname !== KEEPER_PATH) await documentsOf(frameId).opened;
    const file =
      pathname === KEEPER_PATH
        ? { code: 200, headers: { "Content-Type": "text/html" }, body: Buffer.alloc(0) }
        : await readPageFile(options.pagesDir, pathname);
    await answer(requestId, file.code, file.headers, file.body);
  }
});

function answer(requestId: string, responseCode: number, headers: Record<string, string>, body: Buffer) {
  const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }));
  return devtools
    .send("Fetch.fulfillRequest", { requestId, responseCode, responseHeaders, body: body.toString("base64") })
    .catch(() => {}); // the page has gone meanwhile
}

// ---------- Messages ----------

devtools.on("Runtime.executionContextCreated", ({ context }, session) => {
  const page = pageOfSession(session);
  const { isDefault, frameId } = context.auxData;
  if (page && isDefault && frameId === page.target && context.origin === PAGE_ORIGIN) page.ownContexts.add(context.id);
});

devtools.on("Runtime.executionContextsCleared", (_, session) => {
  const page = pageOfSession(session);
  if (!page) return;
  page.ownContexts.clear();
  page.canHear = false;
});

devtools.on("Runtime.bindingCalled", ({ payload, executionContextId }, session) => {
  const page = pageOfSession(session);
  if (!page) return;
  const from = page.ownContexts.has(executionContextId) ? "own" : "embedded";
  if (payload !== "") report("fromPage", page.id, from, payload);
  else if (from === "own") pageCanHear(page);
});

function pageCanHear(page: Page) {
  page.canHear = true;
  // Without a gesture of the person the browser would close a window unasked, whatever the guard says.
  devtools.send("Runtime.evaluate", { expression: PAGE_GUARD, userGesture: true }, page.session).catch(() => {});
  for (const text of page.unheard.splice(0)) tell(page, text);
  report("domReady", page.id);
}

function tell(page: Page, text: string) {
  const expression = `${FROM_HOST}(${JSON.stringify(text)})`;
  devtools.send("Runtime.evaluate", { expression }, page.session).catch(() => {}); // the window has closed meanwhile
}

// ---------- Life of windows ----------

devtools.on("Page.frameRequestedNavigation", ({ frameId, url }, session) => {
  const page = pageOfSession(session);
  if (page?.target === frameId) page.goesTo = url;
});

/** A page asks before it is left: because it goes elsewhere, or because its window shall close. */
devtools.on("Page.javascriptDialogOpening", async ({ type }, session) => {
  const page = pageOfSession(session);
  const goesTo = page?.goesTo;
  const accept = goesTo === undefined ? page?.mayClose === true : new URL(goesTo).origin === PAGE_ORIGIN;
  if (page) page.goesTo = undefined;
  await devtools
    .send("Page.handleJavaScriptDialog", { accept: type === "beforeunload" && accept }, session)
    .catch(() => {});
  if (!page || type !== "beforeunload") return;
  if (goesTo === undefined && !accept) report("closeAsked", page.id);
});

devtools.on("Page.lifecycleEvent", ({ frameId, name }, session) => {
  const page = pageOfSession(session);
  if (name === "firstPaint" && page?.target === frameId) report("painted", page.id);
});

devtools.on("Target.targetInfoChanged", ({ targetInfo }) => {
  const page = pageBy(({ target }) => target === targetInfo.targetId);
  if (page) report("page", page.id, targetInfo.title, targetInfo.url);
});

devtools.on("Target.targetCrashed", ({ targetId, status }) => {
  const page = pageBy(({ target }) => target === targetId);
  if (page) report("pageGone", page.id, status);
});

devtools.on("Target.targetDestroyed", ({ targetId }) => {
  const page = pageBy(({ target }) => target === targetId);
  if (!page) return;
  pages.delete(page.id);
  report("closed", page.id);
});

let nextTarget: ((target: string) => void) | undefined;
devtools.on("Target.targetCreated", ({ targetInfo }) => {
  if (targetInfo.type !== "page") return;
  nextTarget?.(targetInfo.targetId);
  nextTarget = undefined;
});

interface NewWindow {
  target: string;
  session: string;
  window: Promise<XWindow>;
}

/** The one that the browser starts with. The first window asked for is made of it: another would cost time. */
let startWindow: Promise<NewWindow> | undefined;
/** Never shown. All later windows are opened from it, which is quicker than by the browser's own command. */
let keeper: NewWindow | undefined;

async function newWindow(open: () => unknown): Promise<NewWindow> {
  const window = system.expectWindow();
  const created = new Promise<string>((resolve) => {
    nextTarget = resolve;
  });
  await open();
  const target = await created;
  return { target, session: await attach(target), window };
}

let keeperStart: ChildProcess | undefined;

async function makeKeeper(): Promise<NewWindow> {
  const made = await newWindow(() => {
    keeperStart = openAnotherWindow(options.profileDir, `${PAGE_ORIGIN}${KEEPER_PATH}`);
  });
  await devtools.send("Page.enable", {}, made.session); // answered once its page is there
  return made;
}

/** One after the other: the next window that appears belongs to the next page that appears. */
let lastOpening: Promise<void> = Promise.resolve();
/** Orders for a window wait until it is there. */
const openings = new Map<WindowId, Promise<void>>();

function openWindow(id: WindowId, window: Orders["open"][1]) {
  lastOpening = lastOpening
    .then(() => makeWindow(id, window))
    .catch(() => report("closed", id)) // the browser has gone
    .finally(() => openings.delete(id));
  openings.set(id, lastOpening);
}

async function makeWindow(id: WindowId, { url, size, position, minimumSize, resizable }: Orders["open"][1]) {
  const address = new URL(url, PAGE_ORIGIN).href;
  const started = await startWindow;
  startWindow = undefined;
  if (!started) keeper ??= await makeKeeper();
  const { target, session, window } = started ?? (await newWindow(() => openFromKeeper(address, size)));
  const page: Page = {
    id,
    window: 0,
    target,
    session,
    ownContexts: new Set(),
    canHear: false,
    unheard: [],
    mayClose: false,
  };
  pages.set(id, page);
  // The browser takes these in at once, but answers them only after the document that waits for them. A page that
  // hangs from the start never lets it answer, and other windows may not wait for that.
  Promise.all([
    devtools.send("Page.enable", {}, session),
    devtools.send("Page.setInterceptFileChooserDialog", { enabled: true }, session),
    devtools.send("Runtime.addBinding", { name: TO_HOST }, session),
    devtools.send("Runtime.enable", {}, session),
  ]).catch(() => {}); // the window has closed meanwhile
  const arriving = started && devtools.send("Page.navigate", { url: address }, session);
  Promise.resolve(arriving) // until then the browser would tell when its own empty page was painted
    .then(() => devtools.send("Page.setLifecycleEventsEnabled", { enabled: true }, session))
    .catch(() => {});
  documentsOf(target).open();
  waitingDocuments.delete(target);
  page.window = await window;
  const place = position ?? centred(size, await knownDisplays);
  system.setBounds(page.window, toPixels({ ...place, ...size }));
  const [minimum, maximum] = resizable === false ? [size, size] : [minimumSize, undefined];
  system.setSizeLimits(page.window, minimum && toPixels(minimum), maximum && toPixels(maximum));
}

function openFromKeeper(address: string, { width, height }: Size) {
  const features = `popup,noopener,width=${width},height=${height}`;
  const expression = `void window.open(${JSON.stringify(address)}, "_blank", "${features}")`;
  return devtools.send("Runtime.evaluate", { expression, userGesture: true }, keeper?.session);
}

async function attach(targetId: string) {
  return (await devtools.send("Target.attachToTarget", { targetId, flatten: true })).sessionId;
}

// ---------- Files that pages ask for ----------

devtools.on("Page.fileChooserOpened", async ({ mode, backendNodeId }, session) => {
  const page = pageOfSession(session);
  if (!page || backendNodeId === undefined) return;
  const { node } = await devtools.send("DOM.describeNode", { backendNodeId }, session);
  const { attributes = [] } = node;
  const attribute = (name: string) =>
    attributes.includes(name) ? (attributes[attributes.indexOf(name) + 1] ?? "") : undefined;
  report("filesAsked", page.id, {
    id: backendNodeId,
    multiple: mode === "selectMultiple",
    folder: attribute("webkitdirectory") !== undefined,
    accept: attribute("accept") ?? "",
  });
});

// ---------- Menus ----------

let menuSystem: Promise<MenuSystem> | undefined;
let menuPage: Page | undefined;

/** Menus come after the first window: they are no part of the start. */
function menus(): Promise<MenuSystem> {
  menuSystem ??= MenuSystem.connect({
    keyPressed: (key) => menuPage && tell(menuPage, toText({ name: "menuKey", args: [key] })),
    left: () => report("menuLeft"),
    acceleratorPressed: (window, accelerator) => {
      const page = pageOfWindow(window);
      if (page) report("acceleratorPressed", page.id, accelerator);
    },
  });
  return menuSystem;
}

// ---------- Orders ----------

const windowOrders: { [Name in keyof WindowOrders]: (page: Page, ...args: WindowOrders[Name]) => unknown } = {
  show: ({ window }, activate) => system.show(window, activate),
  hide: ({ window }) => system.hide(window),
  focus: ({ window }) => system.focus(window),
  blur: () => system.blur(),
  minimize: ({ window }) => system.minimize(window),
  setMaximized: ({ window }, on) => system.setState(window, on, "MAXIMIZED_VERT", "MAXIMIZED_HORZ"),
  setFullScreen: ({ window }, on) => system.setState(window, on, "FULLSCREEN"),
  setAlwaysOnTop: ({ window }, on) => system.setState(window, on, "ABOVE"),
  moveTop: ({ window }) => system.raise(window),
  setVisibleOnAllWorkspaces: ({ window }) => system.showOnAllWorkspaces(window),
  setSkipTaskbar: ({ window }, on) => system.setState(window, on, "SKIP_TASKBAR"),
  setAttention: ({ window }, on) => system.setState(window, on, "DEMANDS_ATTENTION"),
  setBounds: ({ window }, bounds) => system.setBounds(window, toPixels(bounds)),
  setSizeLimits: ({ window }, minimum, maximum) =>
    system.setSizeLimits(window, minimum && toPixels(minimum), maximum && toPixels(maximum)),
  followPointer: ({ window }, held, edges) => system.followPointer(window, toPixels(held), edges),
  isResponding: async ({ session }, question) => {
    await devtools.send("Runtime.evaluate", { expression: "0" }, session);
    report("answered", question, true);
  },
  navigate: (page, url) => {
    page.goesTo = new URL(url, PAGE_ORIGIN).href;
    return devtools.send("Page.navigate", { url: page.goesTo }, page.session);
  },
  reload: (page) => {
    page.goesTo = PAGE_ORIGIN;
    return devtools.send("Page.reload", {}, page.session);
  },
  destroy: (page) => {
    page.mayClose = true;
    return devtools.send("Target.closeTarget", { targetId: page.target });
  },
  capture: async ({ session }, question, area) => {
    const picture = devtools.send("Page.captureScreenshot", { clip: { ...area, scale: 1 } }, session);
    report("answered", question, await picture.then(({ data }) => data).catch(() => undefined));
  },
  askHandle: ({ window }, question) => report("answered", question, window),
  setFiles: ({ session }, backendNodeId, files) =>
    devtools.send("DOM.setFileInputFiles", { files, backendNodeId }, session),
  showMenu: async (page, place) => {
    menuPage = page;
    const { bounds, shown, corner } = place;
    const inPixels = { bounds: toPixels(bounds), shown: shown.map(toPixels), corner: corner * scaleFactor };
    (await menus()).show(page.window, inPixels);
  },
  takeInMenu: async ({ window }) => {
    await system.cursor(); // an answer means that what was asked before, hiding the new window, has been done
    (await menus()).takeIn(window);
  },
  bindKeys: async ({ window }, accelerators) => (await menus()).bindKeys(window, accelerators),
  edit: async ({ session }, role) => {
    // The browser runs the command where the caret is, as for the keys that a person presses.
    await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [role] }, session);
    await devtools.send("Input.dispatchKeyEvent", { type: "keyUp" }, session);
  },
  send: (page, text) => {
    if (page.canHear) tell(page, text);
    else page.unheard.push(text);
  },
};

const orders: { [Name in keyof Orders]: (...args: Orders[Name]) => unknown } = {
  open: openWindow,
  answerSynchronous: (number, text) => {
    const requestId = waitingPages.get(number);
    waitingPages.delete(number);
    if (requestId) answer(requestId, 200, { "Content-Type": "application/json" }, Buffer.from(text));
  },
  hideMenu: async () => (await menus()).hide(),
  hideOthers: (hidden) => system.hideOthers(hidden),
  askCursor: async (question) => report("answered", question, toUnits(await system.cursor())),
  quit,
};

async function quit() {
  keeperStart?.kill("SIGKILL"); // does nothing to one that has ended
  devtools.send("Browser.close", {}).catch(() => {});
  const tooLong = setTimeout(() => browser.process.kill("SIGKILL"), 3000);
  await browser.exited;
  clearTimeout(tooLong);
}

parentPort?.on("message", async (message: OrderMessage) => {
  try {
    if (!("window" in message))
      return await (orders[message.order] as (...args: unknown[]) => unknown)(...message.args);
    if (openings.has(message.window)) await openings.get(message.window);
    const page = pages.get(message.window);
    const carryOut = windowOrders[message.order] as (page: Page, ...args: unknown[]) => unknown;
    if (page) await carryOut(page, ...message.args);
  } catch {
    // the window or the browser has gone while the order was on its way
  }
});

// ---------- Start ----------

browser.exited.then(() => {
  report("browserEnded");
  process.exit();
});

async function start(): Promise<NewWindow> {
  const window = system.expectWindow();
  const patterns = [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }];
  const [{ targetInfos }] = await Promise.all([
    devtools.send("Target.getTargets", {}),
    devtools.send("Fetch.enable", { patterns }),
    devtools.send("Target.setDiscoverTargets", { discover: true }),
  ]);
  const first = targetInfos.find(({ type }) => type === "page");
  if (!first) throw new Error("it has no window");
  return { target: first.targetId, session: await attach(first.targetId), window };
}

startWindow = start();
knownDisplays = startWindow.then(({ session }) => displays(session));
try {
  report("ready", await knownDisplays, {
    pid: browser.process.pid ?? 0,
    debuggingPort: options.debuggingPort ? debuggingPortOf(options.profileDir) : undefined,
  });
} catch (error) {
  report("failed", `The browser did not start: ${error}`);
}
