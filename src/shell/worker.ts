/*
 * Carries out the host's orders by sending DevTools commands to the browser and requests to the
 * window system, and passes events and answers back through `report`. An order with a `window`
 * property goes through `windowOrders`, after its page has been looked up, and the others go
 * through `orders`. A question is answered by an "answered" report that repeats its number. Bounds
 * change between the host's units and the window system's pixels here. The window system connects
 * first, then the helpers and the message listener are set up, and `life.start()` comes last, so
 * that its results find everything in place.
 */
import { Socket } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { parentPort, workerData } from "node:worker_threads";
import type { Display } from "../bridge/geometry.ts";
import { PAGE_ORIGIN } from "../common/wire.ts";
import { debuggingPortOf } from "./browserProcess.ts";
import { Clipboard } from "./clipboard.ts";
import { BrowserError, DevTools } from "./devtools.ts";
import { reportFault } from "./faults.ts";
import { FileDrags } from "./fileDrag.ts";
import { followFileFields, pathOfHeldFile } from "./fileFields.ts";
import { HotKeys } from "./hotKeys.ts";
import { followInput } from "./idleTime.ts";
import { createMenuOrders } from "./menuOrders.ts";
import { LET_LEAVE } from "./pageGuard.ts";
import { hearPages } from "./pageMessages.ts";
import { serveRequests } from "./pageRequests.ts";
import { type Page, pageOfSession, pageOfWindow, pages } from "./pages.ts";
import type { OrderMessage, Orders, ShellThreadData, WindowOrders } from "./protocol.ts";
import { report } from "./report.ts";
import { readDisplays, scaleChange, scaleFactor, toPixels, toUnits } from "./scale.ts";
import { endStandstill } from "./standstill.ts";
import { createWindowLife } from "./windowLife.ts";
import { MAXIMIZED, WindowSystem } from "./windowSystem.ts";

/**
 * Drives the browser and the window system, in a thread of its own, because both need answers within milliseconds and
 * the host's main thread can be busy.
 */

const SCALE_ASKED_AGAIN_AFTER_MS = 1000;

const { options, pipes } = workerData as ShellThreadData;
const fromBrowser = new Socket({ fd: pipes.fromBrowser, writable: false });
// In a worker, `process.exit` ends this thread only, so the host goes on running.
fromBrowser.on("close", () => process.exit()); // the host notices the end of the browser by itself
const devtools = new DevTools(new Socket({ fd: pipes.toBrowser, readable: false }), fromBrowser);

const system = await WindowSystem.connect({
  changed: (window, state) => {
    const page = pageOfWindow(window);
    // The window system counts in pixels, so the bounds are converted before they leave this
    // thread. Windows that belong to no page are passed over.
    if (page) report("state", page.id, { ...state, bounds: toUnits(state.bounds) });
  },
  undrawn: (window, isStill) => {
    const page = pageOfWindow(window);
    if (page) endStandstill(devtools, page.session, isStill).catch(() => {}); // the window has closed meanwhile
  },
  // When the focus goes to a window without a page, the report carries undefined, which tells the
  // host that none of the pages has it.
  focused: (window) => report("focused", pageOfWindow(window)?.id),
  displaysChanged: readDisplaysAnew,
  screenSaved: (isSaved) => report("screenSaved", isSaved),
}).catch((error) => {
  report("failed", `There is no display to open windows on: ${error.message}`);
  // `process.exit` never returns, so `system` is a connected window system for all the code below.
  process.exit();
});

/** The scale for which the open windows have their size. */
let sizedFor = 0;

/**
 * Reads the displays again and resizes the open windows if the scale has changed. It can be called
 * while the module still waits for the window system, when `life` and `displays` are not
 * initialised. The test of `former > 0` comes first for that reason: it keeps `life` from being
 * touched too early.
 */
async function readDisplaysAnew() {
  const former = scaleFactor;
  const session = former > 0 && life.idleSession();
  if (!session) return; // the browser is still starting
  const known = displays;
  // The promise is replaced before it is awaited, so whoever asks meanwhile waits for the new
  // reading. If the reading fails, the promise falls back to the displays known before.
  displays = readDisplays(system, devtools, session).catch(() => known); // the page that was asked has closed
  const found = await displays;
  // Only the first run takes `former`. Later runs compare with the scale the windows were last
  // sized for, so overlapping runs don't resize twice: going from 1 to 2, the first to finish gets
  // ratio 2 and sets `sizedFor` to 2, and the second gets 2 / 2 = 1 and leaves the windows alone.
  sizedFor ||= former;
  const ratio = scaleFactor / sizedFor;
  sizedFor = scaleFactor;
  if (ratio !== 1) {
    // The window system needs the areas in pixels, while the report below sends the same displays
    // in units.
    const inPixels = found.map(({ bounds, workArea }) => ({ bounds: toPixels(bounds), workArea: toPixels(workArea) }));
    system.rescale(ratio, inPixels);
  }
  report("displays", found);
}

/**
 * Runs as long as the thread does, with one wait on a page at a time. Without a session, or when
 * the wait fails, it pauses for a second, because asking again at once would make this a busy
 * loop.
 */
async function followScale() {
  for (;;) {
    const session = life.idleSession();
    // fails when the page that was asked has been left or closed
    const hasChanged =
      session &&
      (await scaleChange(devtools, session).then(
        () => true,
        () => false,
      ));
    if (hasChanged) await readDisplaysAnew();
    else await sleep(SCALE_ASKED_AGAIN_AFTER_MS);
  }
}

const messages = hearPages(devtools);
const requests = serveRequests(devtools, options);
const life = createWindowLife({
  devtools,
  system,
  requests,
  profileDir: options.profileDir,
  permissions: options.callDevices.areAllowed ? ["audioCapture", "videoCapture"] : [],
  // A function rather than the value, because `displays` is assigned further down and replaced
  // whenever the displays change.
  displays: () => displays,
});
const menus = createMenuOrders(system, messages);
followFileFields(devtools, (field, session) => {
  const page = pageOfSession(session);
  if (page) report("filesAsked", page.id, field);
});

// Connected when the first file is dragged or copied.
let drags: Promise<FileDrags> | undefined;
let connectedClipboard: Promise<Clipboard> | undefined;

/**
 * Keeps the promise, not the finished clipboard, so that calls made during the connecting share
 * one connection.
 */
function clipboard(): Promise<Clipboard> {
  connectedClipboard ??= Clipboard.connect().catch((error) => {
    connectedClipboard = undefined; // the next attempt may succeed
    throw error;
  });
  return connectedClipboard;
}

/**
 * Answers with undefined once `put` is done, or with the error as text. A failed connection takes
 * the same way, so the question gets its answer in either case.
 */
async function copy(question: number, put: (to: Clipboard) => void | Promise<void>): Promise<void> {
  report("answered", question, await clipboard().then(put).catch(String));
}

/** Connected when the first key is bound. */
let connectedKeys: Promise<HotKeys> | undefined;

function hotKeys(): Promise<HotKeys> {
  connectedKeys ??= HotKeys.connect((accelerator) => report("hotKeyPressed", accelerator));
  return connectedKeys;
}

/** Connected when somebody signs in. */
let followedInput: ReturnType<typeof followInput> | undefined;

function idleTime(): ReturnType<typeof followInput> {
  followedInput ??= followInput();
  return followedInput;
}

/**
 * The mapped type demands an entry for each order in `WindowOrders`. Entries return their promise
 * where there is one, so that the message listener can await it and catch its failure.
 */
const windowOrders: { [Name in keyof WindowOrders]: (page: Page, ...args: WindowOrders[Name]) => unknown } = {
  show: ({ window }, how) => system.show(window, how),
  hide: ({ window }) => system.hide(window),
  focus: ({ window }) => system.focus(window),
  present: ({ window }) => system.present(window),
  minimize: ({ window }) => system.minimize(window),
  askMinimizable: async (_, question) => report("answered", question, await system.manager.canMinimize()),
  setMaximized: ({ window }, on) => system.setState(window, on, ...MAXIMIZED),
  setFullScreen: ({ window }, on) => system.setState(window, on, "FULLSCREEN"),
  setAlwaysOnTop: ({ window }, on) => system.setState(window, on, "ABOVE"),
  moveTop: ({ window }) => system.raise(window),
  standAbove: ({ window }, id) => {
    // The owner may have closed already, in which case the window keeps its place.
    const owner = pages.get(id);
    if (owner) system.standAbove(window, owner.window);
  },
  setVisibleOnAllWorkspaces: ({ window }) => system.showOnAllWorkspaces(window),
  setSkipTaskbar: ({ window }, on) => system.setState(window, on, "SKIP_TASKBAR"),
  setAttention: ({ window }, on) => system.callForAttention(window, on),
  setBounds: ({ window }, bounds) => system.setBounds(window, toPixels(bounds)),
  // A radius is a plain number, so it is multiplied by the scale directly: 8 units at a scale of
  // 1.5 become 12 pixels.
  roundCorners: ({ window }, radius) => system.roundCorners(window, radius * scaleFactor),
  // A limit that is not given is passed on as it is, since there is nothing to convert.
  setSizeLimits: ({ window }, minimum, maximum) =>
    system.setSizeLimits(window, minimum && toPixels(minimum), maximum && toPixels(maximum)),
  followPointer: ({ window }, held, edges) => system.followPointer(window, toPixels(held), edges),
  dragFile: async ({ window }, file) => {
    drags ??= FileDrags.connect();
    await (await drags).drag(window, { ...file, area: toPixels(file.area) });
  },
  // The answer is sent only after the page has evaluated a trivial expression. A page whose script
  // is stuck cannot do that, so the question stays open and the asker has to set its own time
  // limit.
  isResponding: async ({ session }, question) => {
    await devtools.send("Runtime.evaluate", { expression: "0" }, session);
    report("answered", question, true);
  },
  navigate: life.navigate,
  reload: async (page) => {
    // The destination is noted and the script has run in the old document before the reload
    // begins; after the reload that document is gone.
    page.goesTo = PAGE_ORIGIN;
    await devtools.send("Runtime.evaluate", { expression: LET_LEAVE }, page.session);
    await devtools.send("Page.reload", {}, page.session);
  },
  destroy: (page) => {
    // Set before the command is sent, so that the mark is already there when the target starts to
    // close.
    page.mayClose = true;
    return devtools.send("Target.closeTarget", { targetId: page.target });
  },
  capture: async ({ session }, question, area) => {
    const picture = devtools.send("Page.captureScreenshot", { clip: { ...area, scale: 1 } }, session);
    // A failed capture answers undefined instead of throwing, so the question does not stay open.
    report("answered", question, await picture.then(({ data }) => data).catch(() => undefined));
  },
  holdScreen: async (page, question, what) => {
    try {
      // A number names a display to take a picture of, and anything else is the picture's bytes.
      // `page.screen` is filled before the answer goes out, so the asker can rely on it from then
      // on.
      page.screen = typeof what === "number" ? await takeDisplay(what) : Buffer.from(what);
      report("answered", question, undefined);
    } catch (error) {
      report("answered", question, String(error));
    }
  },
  askHandle: ({ window }, question) => report("answered", question, window),
  askPath: async ({ session }, question, file) =>
    report("answered", question, await pathOfHeldFile(devtools, session, file).catch(() => "")),
  setFiles: ({ session }, backendNodeId, files) =>
    devtools.send("DOM.setFileInputFiles", { files, backendNodeId }, session),
  takeKeysForMenu: menus.takeKeys,
  showMenu: menus.showMenu,
  takeInMenu: menus.takeInMenu,
  bindKeys: menus.bindKeys,
  releaseKeys: menus.releaseKeys,
  edit: async ({ session }, role) => {
    // The browser runs the command at the caret, as for keys that a person presses.
    await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [role] }, session);
    // Completes the key press begun above, so that the browser does not take the key as still
    // held.
    await devtools.send("Input.dispatchKeyEvent", { type: "keyUp" }, session);
  },
  send: messages.send,
  answer: messages.answer,
};

const orders: { [Name in keyof Orders]: (...args: Orders[Name]) => unknown } = {
  open: life.open,
  answerSynchronous: requests.answerWaitingPage,
  hideMenu: menus.hideMenu,
  bindHotKey: async (question, accelerator) => report("answered", question, await (await hotKeys()).bind(accelerator)),
  releaseHotKey: async (question, accelerator) =>
    report("answered", question, await (await hotKeys()).release(accelerator)),
  hideOthers: (hidden) => system.otherWindows.hide(hidden),
  askCursor: async (question) => report("answered", question, toUnits(await system.cursor())),
  // `idleTime()` leads to a function, which is called anew for each question; the connection
  // behind it is made once.
  askIdleMs: async (question) => report("answered", question, await (await idleTime())()),
  offerSelection: async (text) => (await import("./primarySelection.ts")).offerPrimarySelection(text),
  copyFile: (question, file) => copy(question, (to) => to.copyFile(file)),
  // This order has no question number, so a failure cannot be answered and reaches the message
  // listener's `catch` instead.
  finishCopy: async (path, picture) => (await clipboard()).finishCopy(path, picture && Buffer.from(picture)),
  writeClipboard: (question, text, marks) => copy(question, (to) => to.write(text, marks)),
  readClipboard: async (question) => report("answered", question, await (await clipboard()).read()),
  quit,
};

/**
 * Looks the display up at the time of the call, because it may have been unplugged since the host
 * learned its id. The error thrown then becomes the text that `holdScreen` answers with.
 */
async function takeDisplay(wanted: Display["id"]): Promise<Buffer> {
  const { takeScreenPicture } = await import("./screenPicture.ts"); // loaded on demand to keep the start short
  const display = (await system.displays()).find(({ id }) => id === wanted);
  if (!display) throw new Error("The display has gone");
  return takeScreenPicture(display.bounds);
}

/** Our own pages have no cookies, and keep their storage. */
function quit() {
  // Opening stops first, so that no new window is started in a browser that is about to close. The
  // thread itself ends when the browser's pipe closes.
  life.stopOpening();
  devtools.send("Browser.close", {}).catch(() => {});
}

// Messages that arrive before this listener is attached wait in the port. The code from here to
// the assignment of `displays` runs without a pause, so no order can find it uninitialised.
parentPort?.on("message", async (message: OrderMessage) => {
  try {
    if (!("window" in message))
      return await (orders[message.order] as (...args: unknown[]) => unknown)(...message.args);
    // The host may send orders for a window right after asking to open it. They wait here until
    // the opening has finished, and are dropped if there is no page afterwards.
    const opening = life.opened(message.window);
    if (opening) await opening;
    const page = pages.get(message.window);
    const carryOut = windowOrders[message.order] as (page: Page, ...args: unknown[]) => unknown;
    if (page) await carryOut(page, ...message.args);
  } catch (error) {
    // The browser or the window may have gone while the order was on its way.
    const isLate = error instanceof BrowserError || ("window" in message && !pages.has(message.window));
    // Errors from the browser and those for a window that no longer exists are expected at closing
    // time. Others are reported, and the thread keeps taking orders.
    if (!isLate) reportFault(`The order "${message.order}" has failed`, error);
  }
});

/**
 * The first reading needs a session, which `life.start()` provides. A failure of either step
 * surfaces at the `await` below and is reported as a failed start.
 */
let displays = life.start().then((session) => readDisplays(system, devtools, session));
try {
  report("ready", await displays, options.debuggingPort ? debuggingPortOf(options.profileDir) : undefined);
  // Not awaited, because the loop does not end. It starts only after the first reading has
  // succeeded.
  followScale();
} catch (error) {
  report("failed", `The browser did not start: ${error}`);
}
