import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { parentPort } from "node:worker_threads";
import type { Protocol } from "devtools-protocol";
import type { Shape } from "x11";
import type { AnyWebViewOperation, WebViewId, WebViewOperations, WebViewOptions } from "../../bridge/webView.ts";
import { isBrowserOf } from "../browserProcess.ts";
import { BrowserError } from "../devtools.ts";
import { reportFault } from "../faults.ts";
import { followFileFields } from "../fileFields.ts";
import { readKeyboard } from "../keyboard.ts";
import type { WebProxy } from "../webSession.ts";
import { WindowSystem } from "../windowSystem.ts";
import { ask, connectToDisplay, internAtoms, type XWindow } from "../xConnection.ts";
import { followDownloads } from "./downloads.ts";
import { followFileForms } from "./fileForms.ts";
import { followFrames } from "./frames.ts";
import { guardPages } from "./guard.ts";
import { followHanging } from "./hanging.ts";
import { askHost, settleQuestion } from "./hostQuestions.ts";
import { followLoading } from "./loading.ts";
import { leadsToThisMachine } from "./localNames.ts";
import { followDialogs } from "./pageDialogs.ts";
import { createPageTools } from "./pageTools.ts";
import { createPageWindows, type PageWindow, type PageWindows } from "./pageWindows.ts";
import type { PlaceOfRegion, WebOrderMessage, WebOrders } from "./protocol.ts";
import { createProxySetting } from "./proxySetting.ts";
import { type Region, Regions } from "./regions.ts";
import { report } from "./report.ts";
import { judgeRequests } from "./requests.ts";
import { createSideSessions } from "./sideSession.ts";
import { managePermissions, PERMISSIONS } from "./sitePermissions.ts";
import { followTargets } from "./targets.ts";
import { followTitles } from "./titles.ts";
import { followVerdicts } from "./verdicts.ts";
import { retitled, tell, type View, viewOfTarget, viewOfWindow, views } from "./views.ts";
import { handOver } from "./visitStorage.ts";
import { browser, options } from "./webBrowser.ts";
import { createWrittenWindows } from "./writtenWindows.ts";

/** Drives the browser of foreign pages, in a thread of its own, so that these pages can never delay our windows. */

/** Tests have no second machine, so a trial client takes these loopback addresses for those of other machines. */
const STRANGERS = options.debuggingPort ? (process.env.KELVO_STRANGERS ?? "").split(",") : [];
const LOCAL_NETWORK = ["loopback-network", "local-network", "local-network-access"];
const TOOLS_BOUNDS = { x: 80, y: 80, width: 1100, height: 760 };
const SPARE_AFTER_MS = 1000;
const KEEPS_WITHIN_MS = 500;
const LEFT_WITHIN_MS = 2000;
/** How long what a page has sent last may take after the page has gone. */
const SENT_WITHIN_MS = 500;
const TO_NOTHING = 0;
const TO_COPY = 1;
const SCRIPT_ENDS_WITHIN_MS = 10_000;

const { devtools } = browser;
browser.exited.then(({ wasAsked, reason }) => {
  if (!wasAsked) reportFault("Foreign pages are gone", reason);
  report("ended");
  process.exit();
});

const display = await connectToDisplay();
const { client } = display;
const ignore = () => {};
const [system, shape, keyboard, atoms, { windowCalled, tellTitle, watch }] = await Promise.all([
  WindowSystem.connect({
    changed: ignore,
    focused: ignore,
    displaysChanged: ignore,
    screenSaved: ignore,
    // The browser asks for it after the person has used one of its pages or notices, and for each window that it has
    // just made. That one has no page yet, and the person may have gone elsewhere meanwhile.
    frontAsked(window) {
      const view = viewOfWindow(window);
      if (view?.shows === "page") tell(view, "frontAsked");
    },
  }),
  ask<Shape>((reply) => client.require("shape", reply)),
  readKeyboard(display),
  internAtoms(client),
  followTitles(client, (window, title) => {
    const view = viewOfWindow(window);
    // In windows with a tool bar, the browser's name follows the title of the page.
    if (view) retitled(view, view.page?.barHeight ? title.replace(/ - [^-]+$/, "") : title);
  }),
]);
// Every window of this browser is hidden until it has been placed in one of our windows.
system.newWindows.expectAll((pid) => isBrowserOf(options.profileDir, pid), watch);

const viewIn = (region: Region) => [...views.values()].find((view) => view.region === region);
const setActive = (session: string, enabled: boolean) =>
  devtools.send("Emulation.setFocusEmulationEnabled", { enabled }, session).catch(ignore);
const regions = new Regions(
  client,
  { shape, keyboard, atoms },
  {
    keyPressed(region, key) {
      const view = viewIn(region);
      if (view) report("keyPressed", view.id, key);
    },
    clicked(region) {
      const view = viewIn(region);
      if (!view) return;
      hanging.check(view, { isClicked: true });
      tell(view, "clicked");
    },
    entered(region) {
      const view = viewIn(region);
      if (view) tell(view, "entered");
    },
    activated(region, isActive) {
      const page = viewIn(region)?.page;
      for (const session of targets.sessionsOf(page?.target)) setActive(session, isActive);
    },
  },
);
const refuse = (name: string, browserContextId?: string) =>
  devtools.send("Browser.setPermission", { permission: { name }, setting: "denied", browserContextId });
/**
 * Refuses access to servers of this machine and its network without asking the person. Other permissions are refused
 * until a page requests them.
 */
const refuseAll = (context?: string) =>
  Promise.all([
    ...PERMISSIONS.map((name) => refuse(name, context)),
    ...LOCAL_NETWORK.map((name) => refuse(name, context).catch(ignore)), // some browsers do not know all of these
  ]);
await refuseAll();
const sitePermissions = managePermissions(devtools);
const frames = followFrames(devtools);
const ownerOf = (session: string | undefined) => viewOfTarget(targets.pageOf(session));
const hanging = followHanging(devtools, ownerOf);
const guard = guardPages(devtools, {
  printing: hanging.setWaiting,
  filledScreen: fillScreen,
  moved: frames.moved,
  reloadAsked: ({ id }) => report("keyPressed", id, "reload"),
});
const written = createWrittenWindows(devtools, windowCalled, ({ region }) => regions.keepPicture(region));
function equip(session: string) {
  for (const method of ["Page.enable", "Runtime.enable"] as const) devtools.send(method, {}, session).catch(ignore);
  devtools.send("Page.setInterceptFileChooserDialog", { enabled: true }, session).catch(ignore);
  frames.equip(session);
  guard.equip(session);
  sitePermissions.equip(session);
  written.equip(session);
}
const targets = await followTargets(
  devtools,
  (session, target, page) => {
    equip(session);
    // The first request of a new window tells its address.
    if (target.type === "page") passServiceWorkers(session);
    if (viewOfTarget(page)?.region.isActive) setActive(session, true);
    return written.find(session, target);
  },
  frames.forget,
);
devtools.on("Runtime.bindingCalled", ({ name, payload, executionContextId }, session) => {
  const view = ownerOf(session);
  if (view && name === frames.binding) frames.hear(view, payload, executionContextId, session);
  else if (view && name === guard.binding) guard.hear(view, payload);
  else if (view && name === sitePermissions.binding) sitePermissions.hear(view, payload, executionContextId, session);
});
followDialogs({ devtools, viewOf: ownerOf, sessionOfFrame: frames.sessionOf, equip });
const downloads = await followDownloads(devtools, join(options.profileDir, "arriving"), (frame) =>
  ownerOf(frames.sessionOf(frame)),
);
followFileFields(devtools, (field, session) => {
  const view = ownerOf(session);
  if (view) report("filesAsked", view.id, session, field);
});
const tools = createPageTools({ devtools, windowCalled, show: (window) => system.showFramed(window, TOOLS_BOUNDS) });
const sideSessions = createSideSessions(devtools, (context) =>
  Promise.all([refuseAll(context), downloads.serve(context)]),
);
/** From now on the page's requests arrive here, also where a service worker of its site would answer them. */
function passServiceWorkers(session: string) {
  devtools.send("Network.enable", {}, session).catch(ignore);
  devtools.send("Network.setBypassServiceWorker", { bypass: true }, session).catch(ignore);
}
const useServiceWorkers = (session: string) => devtools.send("Network.disable", {}, session).catch(ignore);
let pageWindows: PageWindows | undefined;
let proxyMark: string | undefined;
let isThereProxy = false;
/**
 * Pages reach no server of this machine, except for the organisation's sites. Others could be asked for their secrets,
 * or belong to another user, who would get the cookies of these sites: cookies do not distinguish ports.
 */
const isBarred = async (url: string, isSide = false) =>
  !STRANGERS.includes(new URL(url).hostname) &&
  (await leadsToThisMachine(url, isSide || !isThereProxy)) &&
  !(await askHost("isOwnSite", url).catch(() => false));
const fileForms = followFileForms(devtools, isBarred);
const verdicts = followVerdicts({
  devtools,
  fileForms,
  mark: () => proxyMark,
  isBarred,
  leaving: endVisit,
});
const holdRequests = await judgeRequests({
  fileForms,
  devtools,
  targets,
  written,
  pageWindows: () => pageWindows,
  verdicts,
  viewOfFrame: (frame) => viewOfTarget(frame) ?? ownerOf(frames.sessionOf(frame)),
  grantedFile: frames.grantedFile,
});
const changeProxy = createProxySetting(devtools);
/** Pages are only loaded once the proxy is set, so that no request bypasses it. */
const hasProxy = askHost("proxy").then(setProxy);
hasProxy.catch(ignore); // a failure is reported when a page is loaded
await devtools.send("Target.setDiscoverTargets", { discover: true });
const { equipped } = targets;
pageWindows = await createPageWindows({ devtools, windowCalled, equipped });
await pageWindows.start();
followLoading(devtools, (view) => {
  // The document that filled the screen was replaced without leaving that state.
  if (view.fillsScreen) fillScreen(view, false);
  if (view.isAnswer && view.page) useServiceWorkers(view.page.session);
  place(view);
});

async function setProxy(proxy: WebProxy): Promise<void> {
  const isServer = proxy.mode === "server";
  await changeProxy(proxy).catch((error) => {
    if (isServer) throw error; // otherwise this only means that the browser has found no proxy by itself
  });
  const mark = isServer ? proxy.mark : undefined;
  if (mark !== proxyMark) await holdRequests(mark !== undefined);
  proxyMark = mark;
  isThereProxy = isServer;
}

function endVisit(view: View) {
  sitePermissions.endVisit(view).catch(ignore);
  report("visitEnded", view.id);
}

const places = new Map<WebViewId, PlaceOfRegion>();
const openings = new Map<WebViewId, Promise<View>>();

async function open(id: WebViewId, ours: XWindow, options: WebViewOptions, target?: string): Promise<View> {
  const region = await regions.open(ours);
  const state = { url: "", title: "", canGoBack: false, canGoForward: false };
  const view: View = {
    id,
    options,
    region,
    page: undefined,
    state,
    shows: "nothing",
    arrival: Promise.resolve(),
    uses: 0,
    usesBefore: 0,
  };
  views.set(id, view);
  await givePage(view, target ? written.take(target) : undefined);
  if (!target) return view;
  view.shows = "page";
  await tellTitle(view.page!.window);
  return view;
}

async function givePage(view: View, written?: Promise<PageWindow>): Promise<string> {
  view.page = await (written ?? newPage(view));
  view.shows = "nothing";
  useServiceWorkers(view.page.session);
  system.putInto(view.page.window, view.region.frame);
  await system.settled(view.page.window);
  regions.fill(view.region, view.page.window, view.page.barHeight);
  place(view);
  setTimeout(() => pageWindows?.keepSpare(), SPARE_AFTER_MS);
  return view.page.session;
}

async function newPage(view: View): Promise<PageWindow> {
  const context = view.options.session !== "webview" ? await sideSessions.contextOf(view) : undefined;
  return (await pageWindows?.take(context)) ?? Promise.reject(new Error("There is no browser"));
}

/** Gives the page the size of our window, which fills the screen itself. */
function fillScreen(view: View, isFull: boolean) {
  view.fillsScreen = isFull;
  regions.fillScreen(view.region, isFull);
  tell(view, "screenFilled", isFull);
}

function place(view: View) {
  const wanted = places.get(view.id);
  // While the browser shows its own page about a failure, the view is hidden, because that page has buttons that accept
  // a bad certificate.
  if (wanted) regions.place(view.region, { ...wanted, isShown: wanted.isShown && view.shows !== "failure" });
}

/**
 * Sends the event "beforeunload" as the browser does, because many pages then save what was written. Returns whether
 * something may be lost.
 */
const BEFORE_LEAVING = `(() => {
  const event = document.createEvent("BeforeUnloadEvent");
  event.initEvent("beforeunload", false, true);
  dispatchEvent(event);
  return navigator.userActivation.hasBeenActive && (event.defaultPrevented || event.returnValue !== "");
})()`;

/** Does not wait for a page that hangs. */
async function tellOfClosing(view: View): Promise<boolean> {
  view.closedAt = view.uses;
  const isOfPage = (session: string) => view.page !== undefined && targets.pageOf(session) === view.page.target;
  const answers = await Promise.race([frames.inAll(isOfPage, BEFORE_LEAVING), sleep(KEEPS_WITHIN_MS, [] as unknown[])]);
  return answers.includes(true);
}

/**
 * What the browser tells pages about itself beside the user agent. With a user agent of ours it would leave that out, and
 * pages would take it for an unknown browser.
 */
let browserData: Promise<Protocol.Emulation.UserAgentMetadata> | undefined;
async function readBrowserData(session: string): Promise<Protocol.Emulation.UserAgentMetadata> {
  const names = ["architecture", "bitness", "fullVersionList", "model", "platformVersion"];
  const expression = `navigator.userAgentData.getHighEntropyValues(${JSON.stringify(names)})`;
  const how = { returnByValue: true, awaitPromise: true };
  return (await devtools.send("Runtime.evaluate", { expression, ...how }, session)).result.value;
}

const operations: {
  [Name in keyof WebViewOperations]: (
    view: View,
    session: string,
    ...args: WebViewOperations[Name]["args"]
  ) => Promise<WebViewOperations[Name]["answer"]>;
} = {
  load: async (view, session, url, given) => {
    const { headers: { Referer: referrer, ...headers } = {}, ...how } = given ?? {};
    if (view.shows === "nothing") view.shows = "nothingYet";
    await hasProxy;
    view.userAgent = how.userAgent ?? view.userAgent;
    if (how.userAgent) {
      browserData ??= readBrowserData(session).catch((error) => {
        browserData = undefined; // only this page has gone, the next one is asked again
        throw error;
      });
      const userAgentMetadata = await browserData;
      await devtools.send("Emulation.setUserAgentOverride", { userAgent: how.userAgent, userAgentMetadata }, session);
    }
    view.loads = { ...how, headers, url };
    view.ledOutAt = undefined;
    const forget = how.storage && (await handOver(devtools, session, how.storage));
    view.sendsForm = how.post !== undefined;
    if (how.post) passServiceWorkers(session); // the request becomes a form only here
    // If the address redirects to another site, that site only gets the origin of the referrer.
    const asked = { url, referrer, referrerPolicy: "strictOriginWhenCrossOrigin" } as const;
    const { errorText } = await devtools.send("Page.navigate", asked, session);
    await forget?.();
    return errorText !== "net::ERR_ABORTED";
  },
  reload: async (view, session, { withForm } = { withForm: false }) => {
    const { sentForm, isAnswer, state } = view;
    if (sentForm && isAnswer && new URL(sentForm.url).href === state.url) {
      if (withForm) await operations.load(view, session, sentForm.url, sentForm);
      else tell(view, "formHeld");
      return;
    }
    view.holdsForm = !withForm;
    if (view.isAnswer) passServiceWorkers(session);
    hanging.check(view, { isClicked: false });
    await devtools.send("Page.reload", {}, session);
  },
  stop: (_, session) => devtools.send("Page.stopLoading", {}, session),
  goBack: (_, session) => goInHistory(session, -1),
  goForward: (_, session) => goInHistory(session, 1),
  edit: async (_, session, role) => {
    await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [role] }, session);
    await devtools.send("Input.dispatchKeyEvent", { type: "keyUp" }, session);
  },
  run: async (_, session, expression) => {
    const how = { returnByValue: true, awaitPromise: true, timeout: SCRIPT_ENDS_WITHIN_MS };
    const late = sleep(SCRIPT_ENDS_WITHIN_MS).then(() => Promise.reject(new Error("The page does not answer")));
    const { result, exceptionDetails } = await Promise.race([
      devtools.send("Runtime.evaluate", { expression, ...how }, session),
      late,
    ]);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  },
  runApart: async ({ page }, session, expression) => {
    const world = { frameId: page?.target ?? "", worldName: "client" };
    const { executionContextId: contextId } = await devtools.send("Page.createIsolatedWorld", world, session);
    await devtools.send("Runtime.evaluate", { expression, contextId }, session);
  },
  send: (_view, _session, frame, channel, message) => frames.send(frame, channel, message),
  cookies: async (view) => (view.options.session === "signIn" ? sideSessions.cookiesOf(view) : []),
  drag: async (_, session, step, place, { files, text }) => {
    const items = text === undefined ? [] : [{ mimeType: "text/plain", data: text }];
    // With an empty mask the browser tells the page that the pointer has left it.
    const data = { items, files, dragOperationsMask: step === "dragLeave" ? TO_NOTHING : TO_COPY };
    const steps = step === "dragEnter" || step === "dragOver" ? [step] : (["dragOver", "drop"] as const);
    for (const type of steps) await devtools.send("Input.dispatchDragEvent", { type, ...place, data }, session);
  },
  cancelDownload: async (_view, _session, id) => downloads.cancel(id),
  focus: async ({ region }) => regions.turnTo(region),
  openDevTools: async ({ page }) => page && tools.open(page),
  closeDevTools: async ({ page }) => page && tools.close(page),
  asksToStay: tellOfClosing,
  endHanging: hanging.end,
  close: async (view) => {
    views.delete(view.id);
    places.delete(view.id);
    openings.delete(view.id);
    endVisit(view);
    downloads.leave(view);
    const told = view.closedAt !== view.uses && tellOfClosing(view);
    // Hidden at once, however long the page takes to end.
    regions.close(view.region);
    await told;
    if (view.page) await hanging.endClosed(view);
    if (view.options.session !== "webview") await sideSessions.end(view);
    if (view.page) await devtools.send("Target.closeTarget", { targetId: view.page.target }).catch(ignore);
  },
};

async function goInHistory(session: string, by: -1 | 1) {
  const { currentIndex, entries } = await devtools.send("Page.getNavigationHistory", {}, session);
  const entry = entries[currentIndex + by];
  if (entry) await devtools.send("Page.navigateToHistoryEntry", { entryId: entry.id }, session);
}

async function operate(id: WebViewId, [name, ...args]: AnyWebViewOperation): Promise<unknown> {
  const view = await openings.get(id);
  if (!view) throw new Error("The view has gone");
  const session = view.page?.session ?? (name === "close" ? "" : await givePage(view));
  // Arguments that were left out arrive as null.
  const given = args.map((arg) => arg ?? undefined);
  return (operations[name] as (...args: unknown[]) => Promise<unknown>)(view, session, ...given);
}

/** Moves the page into another window of ours, because the present one may close at once. */
async function move(id: WebViewId, ours: XWindow) {
  const view = await openings.get(id);
  if (!view) throw new Error("The view has gone");
  places.delete(id);
  if (view.fillsScreen) {
    fillScreen(view, false);
    const expression = "void document.exitFullscreen()";
    devtools.send("Runtime.evaluate", { expression }, view.page?.session).catch(ignore);
  }
  await regions.move(view.region, ours);
}

async function settle(question: number, answer: Promise<unknown>) {
  try {
    report("answered", question, { value: await answer });
  } catch (error) {
    report("answered", question, { failure: error instanceof Error ? error.message : String(error) });
  }
}

/** Resolves when the page has gone, which the browser sees to even if its scripts hang. */
function leave(targetId: string): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  devtools.on("Target.targetDestroyed", (gone) => gone.targetId === targetId && resolve());
  devtools.send("Target.closeTarget", { targetId }).catch(ignore);
  return promise;
}

const orders: { [Name in keyof WebOrders]: (...args: WebOrders[Name]) => unknown } = {
  open: async (id, ours, options, target) => {
    const opening = open(id, ours, options, target);
    openings.set(id, opening);
    await opening; // fails when our window has closed meanwhile
  },
  place: async (id, wanted) => {
    places.set(id, wanted);
    const view = views.get(id);
    if (view) place(view);
  },
  move: (question, id, ours) => settle(question, move(id, ours)),
  operate: (question, id, operation) => settle(question, operate(id, operation)),
  grantFile: (id, place, address, path) => {
    const view = views.get(id);
    if (view) frames.grantFile(view, place, address, path);
  },
  setProxy: (question, proxy) => settle(question, setProxy(proxy)),
  setCookies: (question, cookies) => settle(question, devtools.send("Storage.setCookies", { cookies: [...cookies] })),
  decided: settleQuestion,
  setFiles: (session, backendNodeId, files) =>
    devtools.send("DOM.setFileInputFiles", { files, backendNodeId }, session),
  saveDownload: (guid, place) => downloads.save(guid, place),
  takeKeys: (ours) => regions.takeKeys(ours),
  quit: async () => {
    // A browser that ends drops what its pages send while they are left, such as the last letters of a text. By now
    // nobody sees them any more.
    const left = [...views.values()].flatMap(({ page }) => (page ? leave(page.target) : []));
    await Promise.race([Promise.all(left), sleep(LEFT_WITHIN_MS)]);
    if (left.length > 0) await sleep(SENT_WITHIN_MS);
    devtools.send("Browser.close", {}).catch(ignore);
    const tooLong = setTimeout(() => browser.process.kill("SIGKILL"), 3000);
    await browser.exited;
    clearTimeout(tooLong);
  },
};

devtools.on("Target.targetDestroyed", ({ targetId }) => {
  written.forget(targetId);
  const view = viewOfTarget(targetId);
  if (!view) return;
  view.page = undefined;
  tell(view, "closeAsked");
});

devtools.on("Target.targetCrashed", ({ targetId }) => {
  const view = viewOfTarget(targetId);
  if (!view) return pageWindows?.crashed(targetId).catch(ignore);
  view.shows = "failure";
  place(view);
  // This page would never answer again, not even to load another address. The next command opens a new one.
  view.page = undefined;
  devtools.send("Target.closeTarget", { targetId }).catch(ignore);
  tell(view, "crashed");
});

parentPort?.on("message", async ({ order, args }: WebOrderMessage) => {
  try {
    await (orders[order] as (...args: unknown[]) => unknown)(...args);
  } catch (error) {
    // The page or the browser may have gone while the order was on its way.
    if (!(error instanceof BrowserError)) reportFault(`The order "${order}" has failed`, error);
  }
});
