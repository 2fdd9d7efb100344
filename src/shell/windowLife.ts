import type { ChildProcess } from "node:child_process";
import type { Protocol } from "devtools-protocol";
import type { Display, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import { KEEPER_PATH, PAGE_ORIGIN, TO_HOST } from "../common/wire.ts";
import { isBrowserOf, openAnotherWindow } from "./browserProcess.ts";
import { BrowserError, type DevTools } from "./devtools.ts";
import { centred } from "./displays.ts";
import { reportFault } from "./faults.ts";
import type { PageRequests } from "./pageRequests.ts";
import { type Page, pageOfSession, pageOfTarget, pages } from "./pages.ts";
import { report } from "./report.ts";
import { toPixels } from "./scale.ts";
import type { WindowOptions } from "./types.ts";
import type { WindowSystem } from "./windowSystem.ts";
import type { XWindow } from "./xConnection.ts";

interface NewWindow {
  target: string;
  session: string;
  window: Promise<XWindow>;
}

/** A page that was loaded together with its script reports much earlier that it can receive messages. */
const DEAF_AFTER_MS = 3000;

interface Surroundings {
  devtools: DevTools;
  system: WindowSystem;
  requests: PageRequests;
  profileDir: string;
  permissions: Protocol.Browser.PermissionType[];
  displays(): Promise<Display[]>;
}

/** Opens and closes windows. */
export function createWindowLife({ devtools, system, requests, profileDir, permissions, displays }: Surroundings) {
  // ---------- Opening ----------

  /**
   * The window with which the browser starts. It becomes the first window that is asked for, because opening another
   * one takes time.
   */
  let startWindow: Promise<NewWindow> | undefined;
  /**
   * A page that is never shown. All later windows are opened by it, which is quicker than the browser's own command.
   */
  let keeper: NewWindow | undefined;
  let keeperStart: ChildProcess | undefined;
  let nextTarget: ((target: string) => void) | undefined;
  /** Windows are opened one after the other, so that a new window and a new page can be matched by their order. */
  let lastOpening: Promise<void> = Promise.resolve();
  /** Commands for a window wait until it exists. */
  const openings = new Map<WindowId, Promise<void>>();

  const isBrowser = (pid: number) => isBrowserOf(profileDir, pid);

  async function start(): Promise<NewWindow> {
    const window = system.newWindows.expectFirst(isBrowser);
    const [{ targetInfos }] = await Promise.all([
      devtools.send("Target.getTargets", {}),
      devtools.send("Fetch.enable", {
        patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }],
      }),
      devtools.send("Target.setDiscoverTargets", { discover: true }),
    ]);
    const first = targetInfos.find(({ type }) => type === "page");
    if (!first) throw new Error("it has no window");
    return { target: first.targetId, session: await attach(first.targetId), window };
  }

  async function newWindow(open: () => unknown): Promise<NewWindow> {
    const window = system.newWindows.expect(isBrowser);
    const created = new Promise<string>((resolve) => {
      nextTarget = resolve;
    });
    await open();
    const target = await created;
    return { target, session: await attach(target), window };
  }

  async function attach(targetId: string) {
    return (await devtools.send("Target.attachToTarget", { targetId, flatten: true })).sessionId;
  }

  async function makeKeeper(): Promise<NewWindow> {
    const made = await newWindow(() => {
      keeperStart = openAnotherWindow(profileDir, `${PAGE_ORIGIN}${KEEPER_PATH}`);
    });
    await devtools.send("Page.enable", {}, made.session); // answered once the page of the window exists
    await made.window; // otherwise the next window would be taken for this one
    return made;
  }

  function openFromKeeper(address: string, { width, height }: Size) {
    const features = `popup,noopener,width=${width},height=${height}`;
    const expression = `void window.open(${JSON.stringify(address)}, "_blank", "${features}")`;
    return devtools.send("Runtime.evaluate", { expression, userGesture: true }, keeper?.session);
  }

  async function makeWindow(id: WindowId, { url, size, position, minimumSize, resizable }: WindowOptions) {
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
    // The browser accepts these commands at once, but answers them only after the document that waits for them. They
    // are not awaited, because a page that hangs from the start would hold up all other windows.
    Promise.all([
      devtools.send("Page.enable", {}, session),
      devtools.send("Page.setInterceptFileChooserDialog", { enabled: true }, session),
      // Sent together, because a document that is created between the two would lack the binding, and its script would
      // fail.
      devtools.send("Runtime.enable", {}, session),
      devtools.send("Runtime.addBinding", { name: TO_HOST }, session),
    ]).catch(() => {}); // the window has closed meanwhile
    const arriving = started && navigate(page, address);
    // Refuses all other permissions from now on. This takes the browser a while, so the first page is already being
    // loaded.
    if (started) devtools.send("Browser.grantPermissions", { origin: PAGE_ORIGIN, permissions }).catch(() => {});
    Promise.resolve(arriving) // until then the browser would report the painting of its own empty page
      .then(() => devtools.send("Page.setLifecycleEventsEnabled", { enabled: true }, session))
      .catch(() => {});
    requests.letLoad(target);
    page.window = await window;
    const place = position ?? centred(size, await displays());
    system.setBounds(page.window, toPixels({ ...place, ...size }));
    const [minimum, maximum] = resizable === false ? [size, size] : [minimumSize, undefined];
    system.setSizeLimits(page.window, minimum && toPixels(minimum), maximum && toPixels(maximum));
  }

  devtools.on("Target.targetCreated", ({ targetInfo }) => {
    if (targetInfo.type !== "page") return;
    nextTarget?.(targetInfo.targetId);
    nextTarget = undefined;
  });

  // ---------- What a page does with its window ----------

  async function navigate(page: Page, url: string) {
    const { errorText } = await devtools.send("Page.navigate", { url }, page.session);
    if (errorText) report("loadFailed", page.id, url, errorText);
  }

  devtools.on("Page.frameRequestedNavigation", ({ frameId, url }, session) => {
    const page = pageOfSession(session);
    if (page?.target === frameId) page.goesTo = url;
  });

  /** The event "beforeunload": the page is about to be left, or its window to be closed. */
  devtools.on("Page.javascriptDialogOpening", async ({ type }, session) => {
    const page = pageOfSession(session);
    const goesTo = page?.goesTo;
    const mayLeave = goesTo === undefined ? page?.mayClose === true : URL.parse(goesTo)?.origin === PAGE_ORIGIN;
    const accept = type === "beforeunload" && mayLeave;
    if (page) page.goesTo = undefined;
    await devtools.send("Page.handleJavaScriptDialog", { accept }, session).catch(() => {});
    // With its question the browser asks for the window to be in front. It has done so before it answers anything else.
    // Later, that would bring back a window that the host has minimised by then.
    await devtools.send("Browser.getVersion", {}).catch(() => {});
    if (page && type === "beforeunload" && goesTo === undefined && !accept) report("closeAsked", page.id);
  });

  devtools.on("Page.lifecycleEvent", ({ frameId, name }, session) => {
    const page = pageOfSession(session);
    if (page?.target !== frameId) return;
    if (name === "firstPaint") report("painted", page.id);
    if (name === "load") setTimeout(reloadWithoutScript, DEAF_AFTER_MS, page);
  });

  const revived = new WeakSet<Page>();

  /** On a very busy machine a page can be loaded without its script, and would never answer. It is loaded again. */
  async function reloadWithoutScript(page: Page) {
    if (page.canHear || pages.get(page.id) !== page || revived.has(page)) return;
    const question = { expression: "[document.readyState, location.href].join(' ')", returnByValue: true };
    const answer = await devtools.send("Runtime.evaluate", question, page.session).catch(() => undefined);
    const [state, url = ""] = String(answer?.result.value).split(" ");
    if (page.canHear || state !== "complete") return; // the page is still being loaded
    revived.add(page);
    report("loadFailed", page.id, url, "its script has not run");
    devtools.send("Page.reload", {}, page.session).catch(() => {}); // the window has closed meanwhile
  }

  devtools.on("Target.targetInfoChanged", ({ targetInfo: { targetId, title, url } }) => {
    const page = pageOfTarget(targetId);
    if (page) report("page", page.id, title, url);
  });

  devtools.on("Target.targetCrashed", ({ targetId, status }) => {
    const page = pageOfTarget(targetId);
    if (page) report("pageGone", page.id, status);
    if (keeper?.target !== targetId) return;
    keeper = undefined; // the next window creates another one
    devtools.send("Target.closeTarget", { targetId }).catch(() => {});
  });

  devtools.on("Target.targetDestroyed", ({ targetId }) => {
    const page = pageOfTarget(targetId);
    if (!page) return;
    pages.delete(page.id);
    report("closed", page.id);
  });

  return {
    /** Resolves with the session of the first page. */
    async start(): Promise<string> {
      startWindow = start();
      return (await startWindow).session;
    },
    open(id: WindowId, options: WindowOptions) {
      lastOpening = lastOpening
        .then(() => makeWindow(id, options))
        .catch((error) => {
          if (!(error instanceof BrowserError)) reportFault("A window could not be opened", error);
          report("closed", id);
        })
        .finally(() => openings.delete(id));
      openings.set(id, lastOpening);
    },
    opened: (id: WindowId) => openings.get(id),
    navigate(page: Page, url: string) {
      const { href, origin } = new URL(url, PAGE_ORIGIN);
      if (origin !== PAGE_ORIGIN) return report("loadFailed", page.id, url, "not one of the client's pages");
      page.goesTo = href;
      return navigate(page, page.goesTo);
    },
    /** The session of a page without other work, if there is one. */
    idleSession: () => keeper?.session ?? pages.values().next().value?.session,
    /** A process that is still opening a window would start the browser again. */
    stopOpening: () => keeperStart?.kill("SIGKILL"),
  };
}
