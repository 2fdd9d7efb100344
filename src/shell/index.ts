/*
 * Starts a worker that controls the windows and returns the object through which the rest of the
 * program uses them. Orders go to the worker as messages; its reports are looked up by name in one
 * table, which updates the shared state (windows, displays, focus) and calls the registered
 * listeners. An order that needs an answer carries a question number, and the report `answered`
 * resolves the promise kept under that number. Requests from pages take the opposite way: they
 * arrive as reports, and their outcome goes back as an order.
 */
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import type { Display } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import { type Failure, failureOf } from "../common/trouble.ts";
import { fromText, toText } from "../common/wire.ts";
import { AppWindow, CONTROL } from "./appWindow.ts";
import { isSessionOver } from "./desktopBus.ts";
import { askForFiles, askWithButtons, filtersOf, isFileChooserOffered } from "./desktopDialogs.ts";
import { idleSeconds } from "./desktopIdle.ts";
import { centred, displayMatching, displayNearest } from "./displays.ts";
import { type OwnBrowser, ownFolders } from "./ownBrowser.ts";
import type {
  FromPage,
  OrderMessage,
  Orders,
  ReportMessage,
  Reports,
  SenderKind,
  ShellThreadData,
  WindowOrders,
  WorkerOptions,
} from "./protocol.ts";
import type { MenuListeners, PageRequests, Sender, Shell, ShellDialogs, ShellWindow, WindowOptions } from "./types.ts";
import { createWebViews } from "./webViews/index.ts";
import type { XWindow } from "./xConnection.ts";

/**
 * How long the browser may take to end after `quit` before it is killed.
 */
const ENDS_WITHIN_MS = 3000;
const CLOSES_DIALOG = "Escape";

/** Loaded when first used, to keep the start quick. */
const captureSources = () => import("./captureSources.ts");

/**
 * Starts the thread that controls windows. Windows can be opened at once; displays are known when `ready` has resolved.
 */
export function startShell(browser: OwnBrowser, options: WorkerOptions): Shell {
  // The worker gets a copy of the environment with the entries of `ownFolders` laid over it. The
  // environment of this thread stays as it is.
  const worker = new Worker(new URL("./worker.ts", import.meta.url), {
    workerData: { options, pipes: browser.pipes } satisfies ShellThreadData,
    env: { ...process.env, ...ownFolders(options) },
  });
  // Windows from `openWindow` until the worker reports them closed. Reports may still arrive for
  // an id that is gone, so each lookup has to allow for a missing window.
  const windows = new Map<WindowId, AppWindow>();
  // Only the resolver is kept, so a failure has to travel as the value of an answer, as in
  // `copied`.
  const questions = new Map<number, (answer: never) => void>();
  const ready = Promise.withResolvers<{ debuggingPort: number | undefined }>();
  // Resolves with undefined after an expected end and with a failure otherwise. Several sources
  // may resolve it; the first one counts.
  const lost = Promise.withResolvers<Failure | undefined>();
  const log = Promise.withResolvers<(text: string) => void>();
  let displays: Display[] = [];
  let hasStarted = false;
  let requests: PageRequests | undefined;
  let lastId = 0;
  let lastQuestion = 0;
  // Set before anything is shut down, so that the ends that `quit` itself causes do not resolve
  // `lost`.
  let quitting = false;
  let hasFocus = false;
  /** The window that has the focus according to the window manager. */
  let named: WindowId | undefined;
  let isScreenLocked = false;
  let focusListener: ((hasFocus: boolean) => void) | undefined;
  let saverListener: ((isSaved: boolean) => void) | undefined;
  let displaysListener: (() => void) | undefined;
  let menuWindow: ShellWindow | undefined;
  let menuListeners: MenuListeners | undefined;
  let hotKeyListener: ((accelerator: string) => void) | undefined;

  const order = <Name extends keyof Orders>(name: Name, ...args: Orders[Name]) =>
    worker.postMessage({ order: name, args } as OrderMessage);

  const orderWindow = <Name extends keyof WindowOrders>(id: WindowId, name: Name, ...args: WindowOrders[Name]) =>
    worker.postMessage({ window: id, order: name, args } as OrderMessage);

  // Numbers the question, stores its resolver and only then lets `put` send the order. The first
  // question gets 1, and the worker has to send the same number back.
  const ask = <Answer>(put: (question: number) => void): Promise<Answer> =>
    new Promise((resolve) => {
      const question = ++lastQuestion;
      questions.set(question, resolve);
      put(question);
    });

  // Waits for an answer that is undefined on success and otherwise the text of the fault, which is
  // thrown here as an error.
  async function copied(put: (question: number) => void): Promise<void> {
    const fault = await ask<string | undefined>(put);
    if (fault) throw new Error(fault);
  }

  // A message without `request` expects no answer. Any other gets its outcome under the page's own
  // request number, with `document` handed back unchanged. Nothing happens if the window is gone,
  // the text is unreadable or `servePages` has not been called yet.
  async function servePage(id: WindowId, kind: SenderKind, document: number, text: string) {
    const window = windows.get(id);
    const message = window && (readMessage(text) as FromPage | undefined);
    if (!message || !requests) return;
    const sender: Sender = { window, kind };
    if (!("request" in message)) return requests.message(sender, message.name, message.args);
    const answer = { answer: message.request, ...(await outcome(requests, sender, message, "answered")) };
    orderWindow(id, "answer", document, toText(answer));
  }

  // Unlike `servePage`, this also answers with a failure when the window is gone or the message is
  // unreadable, because the page is blocked until an answer comes.
  async function serveWaitingPage(id: WindowId, kind: SenderKind, number: number, text: string) {
    const window = windows.get(id);
    const message = window && (readMessage(text) as FromPage | undefined);
    const result =
      message && requests ? await outcome(requests, { window, kind }, message, "synchronous") : { failure: "" };
    order("answerSynchronous", number, toText(result));
  }

  /** Faults may come before there is a log. */
  const fault = (text: string) => void log.promise.then((write) => write(text));

  // Windows that lose the focus are told before the one that gains it. The listener hears only of
  // changes between some window and none: moving from window 1 to window 2 does not call it, but
  // locking the screen while 2 is focused calls it with false.
  function tellFocus() {
    const id = isScreenLocked ? undefined : named;
    for (const window of windows.values()) if (window.id !== id) window[CONTROL].focusChanged(false);
    if (id) windows.get(id)?.[CONTROL].focusChanged(true);
    if ((id !== undefined) === hasFocus) return;
    hasFocus = id !== undefined;
    focusListener?.(hasFocus);
  }

  const reports: { [Name in keyof Reports]: (...args: Reports[Name]) => void } = {
    ready: (found, debuggingPort) => {
      displays = found;
      hasStarted = true;
      ready.resolve({ debuggingPort });
    },
    failed: (reason) => {
      if (!quitting) lost.resolve({ reason });
    },
    fault,
    displays: (found) => {
      displays = found;
      // `foreign` is declared further down. That works because reports arrive only after
      // `startShell` has returned.
      foreign.layAnew();
      displaysListener?.();
    },
    state: (id, state) => windows.get(id)?.[CONTROL].stateChanged(state),
    focused: (id) => {
      named = id;
      tellFocus();
    },
    page: (id, title, url) => windows.get(id)?.[CONTROL].pageChanged(title, url),
    painted: (id) => windows.get(id)?.[CONTROL].emit("ready-to-show"),
    domReady: (id) => windows.get(id)?.[CONTROL].emit("dom-ready"),
    closeAsked: (id) => windows.get(id)?.close(),
    closed: (id) => {
      const window = windows.get(id);
      // Removed first, so that whatever runs in `hasClosed` no longer finds the window among the
      // open ones.
      windows.delete(id);
      window?.[CONTROL].hasClosed();
    },
    pageGone: (id, reason) => windows.get(id)?.[CONTROL].emit("page-gone", { reason }),
    loadFailed: (id, url, reason) => windows.get(id)?.[CONTROL].emit("load-failed", { url, reason }),
    fromPage: servePage,
    synchronous: serveWaitingPage,
    filesAsked: async (id, { id: field, multiple, folder, accept }) => {
      const window = windows.get(id);
      const kind = folder ? "folder" : "files";
      const files = window && (await dialogs.askForFiles(window, { kind, multiple, filters: filtersOf(accept) }));
      // If nothing was chosen, no order is sent and the page's field is left alone.
      if (files?.length) orderWindow(id, "setFiles", field, files);
    },
    menuLeft: () => menuListeners?.left(),
    acceleratorPressed: (id, accelerator) => {
      const window = windows.get(id);
      // Escape goes only to the dialog of this window and never on to the menu listeners, even if
      // no dialog is open.
      if (window && accelerator === CLOSES_DIALOG) choosing.get(window)?.abort();
      else if (window) menuListeners?.acceleratorPressed(window, accelerator);
    },
    hotKeyPressed: (accelerator) => hotKeyListener?.(accelerator),
    screenSaved: (isSaved) => saverListener?.(isSaved),
    answered: (question, answer) => {
      questions.get(question)?.(answer as never);
      questions.delete(question);
    },
  };
  worker.on("message", ({ report, args }: ReportMessage) => (reports[report] as (...args: unknown[]) => void)(...args));
  worker.on("error", (error) => {
    if (!quitting) lost.resolve({ ...failureOf(error), reason: `The shell has failed: ${error.stack}` });
  });
  browser.exited.then(async (end) => {
    // An end before the report `ready` counts as a failure, even if it was asked for. `quitting`
    // is read after the wait, so a `quit` that began meanwhile is respected.
    const isExpected = hasStarted && (end.wasAsked || (await isSessionOver()));
    if (!quitting) lost.resolve(isExpected ? undefined : end);
  });

  // Asks the worker for the display's own number of a window, which dialogs and screen capture
  // need in place of our id.
  const handleOf = ({ id }: ShellWindow) => ask<XWindow>((question) => orderWindow(id, "askHandle", question));
  const askFor: ShellDialogs["askForFiles"] = async (window, question) => askForFiles(question, await handleOf(window));
  /**
   * Windows of the client with an open file dialog, and what closes it. A second one, after a double click, would lie
   * below the first.
   */
  const choosing = new Map<ShellWindow, AbortController>();
  const dialogs: ShellDialogs = {
    askForFiles: async (window, question) => {
      // A second question for the same window resolves at once with no files, while the first
      // dialog stays open.
      if (choosing.has(window)) return [];
      const dialog = new AbortController();
      const end = () => dialog.abort();
      // Entered before anything is awaited, so that the second click of a double click already
      // finds it.
      choosing.set(window, dialog);
      // The page that has asked is gone then.
      window.on("dom-ready", end);
      window.on("closed", end);
      // The desktop may take a second to open it, and until then the key would put the window away.
      orderWindow(window.id, "bindKeys", [CLOSES_DIALOG]);
      // The cleanup also runs when the dialog fails. Otherwise the window would count as choosing
      // for good, and each later question would get an empty list.
      return askFor(window, { ...question, signal: dialog.signal }).finally(() => {
        choosing.delete(window);
        window.off("dom-ready", end);
        window.off("closed", end);
        orderWindow(window.id, "releaseKeys", [CLOSES_DIALOG]);
      });
    },
    isChoosing: (window) => choosing.has(window),
    askWithButtons: async (window, question) => askWithButtons(question, await handleOf(window)),
    isFileChooserOffered,
  };

  const { profileDir, switches, debuggingPort } = options;
  const foreign = createWebViews({
    options: { profileDir: join(profileDir, "../web"), switches, debuggingPort },
    handleOf,
    askForFiles: askFor, // a web page may save several files at once
    fault,
    // A function, because the displays are not known yet at this point and may change later.
    scaleFactor: () => primary().scaleFactor,
  });

  // The first display in the list counts as the primary one. The list is empty until `ready`, so
  // the cast holds only from then on.
  const primary = () => displays[0] as Display;
  const openWindow = (options: WindowOptions) => {
    const id = ++lastId;
    // Sent before the AppWindow is created, so that orders from its constructor reach the worker
    // after this one. The window is registered in the same turn, before any report about it can
    // arrive.
    order("open", id, options);
    const window = new AppWindow(id, options, {
      processId: () => browser.process.pid ?? 0,
      centre: (size, at) => centred(size, displays, at),
      ask,
      order: (name, ...args) => orderWindow(id, name, ...args),
    });
    windows.set(id, window);
    return window;
  };

  return {
    ready: ready.promise,
    lost: lost.promise,
    logFaults: log.resolve,
    openWindow,
    // Leaves out the window that draws menus, which is not one of the client's own. It can still
    // be found by its id.
    windows: () => [...windows.values()].filter((window) => window !== menuWindow),
    window: (id) => windows.get(id),
    focusedWindow: () => [...windows.values()].find((window) => window.isFocused()),
    getAllDisplays: () => displays,
    getPrimaryDisplay: primary,
    getCursorScreenPoint: () => ask((question) => order("askCursor", question)),
    getIdleSeconds: () => idleSeconds(() => ask((question) => order("askIdleMs", question))),
    getDisplayNearestPoint: (point) => displayNearest(displays, point),
    getDisplayMatching: (bounds) => displayMatching(displays, bounds),
    onDisplaysChange: (listener) => {
      displaysListener = listener;
    },
    dialogs,
    listCaptureSources: async (asker) => (await captureSources()).listCaptureSources(await handleOf(asker)),
    drawCaptureSource: async (id) => (await captureSources()).drawCaptureSource(id),
    copyFile: (file) => copied((question) => order("copyFile", question, file)),
    finishCopy: (path, picture) => order("finishCopy", path, picture),
    writeClipboard: (text, marks = {}) => copied((question) => order("writeClipboard", question, text, marks)),
    readClipboard: () => ask((question) => order("readClipboard", question)),
    pathOfFile: ({ id }, file) => ask<string>((question) => orderWindow(id, "askPath", question, file)),
    menus: {
      open: (url) => {
        menuWindow = openWindow({ url, title: "", size: { width: 1, height: 1 } });
        orderWindow(menuWindow.id, "takeInMenu");
        return menuWindow;
      },
      takeKeys: ({ id }) => ask<void>((question) => orderWindow(id, "takeKeysForMenu", question)),
      show: ({ id }, place) => orderWindow(id, "showMenu", place),
      hide: () => order("hideMenu"),
      hideOthers: (hidden) => order("hideOthers", hidden),
      edit: ({ id }, role) => orderWindow(id, "edit", role),
      bindKeys: ({ id }, accelerators) => orderWindow(id, "bindKeys", accelerators),
      listen: (listeners) => {
        menuListeners = listeners;
      },
    },
    hotKeys: {
      bind: (accelerator) => ask<boolean>((question) => order("bindHotKey", question, accelerator)),
      release: (accelerator) => ask<void>((question) => order("releaseHotKey", question, accelerator)),
      onPress: (listener) => {
        hotKeyListener = listener;
      },
    },
    webViews: foreign.webViews,
    webSession: foreign.webSession,
    onScreenSaver: (listener) => {
      saverListener = listener;
    },
    // `named` is kept while the screen is locked, so unlocking gives the focus back to the window
    // that the window manager named last.
    setScreenLocked: (isLocked) => {
      isScreenLocked = isLocked;
      tellFocus();
    },
    onFocusChange: (listener) => {
      focusListener = listener;
    },
    servePages: (served) => {
      requests = served;
    },
    offerSelection: (text) => order("offerSelection", text),
    quit: async () => {
      quitting = true;
      order("quit");
      // If the browser does not end by itself, killing it is what lets the wait for `exited`
      // finish. The timer is cleared once both the browser and the web views have ended.
      const tooLong = setTimeout(() => browser.process.kill("SIGKILL"), ENDS_WITHIN_MS);
      await Promise.all([browser.exited, foreign.quit()]);
      clearTimeout(tooLong);
    },
  };
}

async function outcome(
  requests: PageRequests,
  sender: Sender,
  { name, args }: FromPage,
  form: "answered" | "synchronous",
): Promise<{ value: unknown } | { failure: string }> {
  try {
    // The `await` has to stay inside the `try`: without it a rejected request would pass by the
    // `catch` and the page would get no failure.
    return { value: await requests.request(sender, name, args, form) };
  } catch (error) {
    // Only the message travels to the page, without the stack. A thrown value that is no Error is
    // turned into text, so 404 becomes "404".
    return { failure: error instanceof Error ? error.message : String(error) };
  }
}

/** Checks a message from a page. Embedded pages can send anything. */
function readMessage(text: string): FromPage | undefined {
  // The `try` covers the checks too: if the text yields null, reading `name` throws, and the
  // result is undefined as for unreadable text.
  try {
    const message = fromText(text) as FromPage;
    return typeof message.name === "string" && Array.isArray(message.args) ? message : undefined;
  } catch {
    return undefined;
  }
}
