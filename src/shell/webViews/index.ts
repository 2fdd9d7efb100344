import { rm } from "node:fs/promises";
import { Worker } from "node:worker_threads";
import type { FileFilter } from "../../bridge/fileDialogs.ts";
import type { WindowKey } from "../../bridge/hotKeys.ts";
import type {
  AnyWebViewEvent,
  AnyWebViewOperation,
  WebViewId,
  WebViewOptions,
  WebViewPlace,
  WebViewState,
} from "../../bridge/webView.ts";
import { i18n } from "../../common/translator.ts";
import { filtersOf } from "../desktopDialogs.ts";
import { scaled } from "../displays.ts";
import type { ShellDialogs, ShellWebViews, ShellWindow } from "../types.ts";
import type { ShellWebSession, WebJudges } from "../webSession.ts";
import type { XWindow } from "../xConnection.ts";
import type {
  HostQuestions,
  WebOrderMessage,
  WebOrders,
  WebReportMessage,
  WebReports,
  WebWorkerData,
  WebWorkerOptions,
} from "./protocol.ts";

interface Surroundings {
  options: WebWorkerOptions;
  handleOf(window: ShellWindow): Promise<XWindow>;
  askForFiles: ShellDialogs["askForFiles"];
  /** Writes to the client's log. */
  fault(text: string): void;
  /** How many pixels our pages' units have now. */
  scaleFactor(): number;
}

/** A view as the host's main thread knows it. It stays when the browser ends and is opened again by the next order. */
interface HeldView {
  window: ShellWindow;
  options: WebViewOptions;
  place?: WebViewPlace;
  state: WebViewState;
  /** Resolves when the running browser has opened the view. Missing if it has not been asked to. */
  opened?: Promise<void>;
  /**
   * Events that are kept while the view moves into another window. That window's page gets them when it takes the view.
   */
  missed?: [WebViewState, AnyWebViewEvent][];
  /** Closes the desktop's dialogs that are open for the page. */
  dialogs: AbortController;
  /** Resolves when the person can see the view, with false if it closes before that. */
  seen?: PromiseWithResolvers<boolean>;
}

/** The most events that are kept, because it may happen that no window takes the view. */
const MOST_MISSED = 1000;
const NOTHING_LOADED: WebViewState = { url: "", title: "", canGoBack: false, canGoForward: false };

/** Foreign pages inside our windows. Their browser is started when the first one is opened. */
export function createWebViews({ options, handleOf, askForFiles, fault, scaleFactor }: Surroundings) {
  const views = new Map<WebViewId, HeldView>();
  const followed = new WeakSet<ShellWindow>();
  const questions = new Map<number, PromiseWithResolvers<unknown>>();
  let worker: Worker | undefined;
  let ended = Promise.resolve();
  /** Resolves when the data of the last person has been removed. No page opens before that. */
  let cleared = Promise.resolve();
  let judges: WebJudges | undefined;
  let listener: ((window: ShellWindow, key: WindowKey) => void) | undefined;
  let isQuitting = false;
  let lastId = 0;
  let lastQuestion = 0;

  const order = <Name extends keyof WebOrders>(name: Name, ...args: WebOrders[Name]) =>
    worker?.postMessage({ order: name, args } as WebOrderMessage);

  const reports: { [Name in keyof WebReports]: (...args: WebReports[Name]) => void } = {
    event: tell,
    fault,
    asked: async (question, name, args) => {
      const answer = await decide(name, args).then(
        (value) => ({ value }),
        (error) => {
          fault(`No answer to "${name}" for a foreign page: ${error}`);
          return { failure: String(error) };
        },
      );
      order("decided", question, answer);
    },
    visitEnded: (id) => judges?.visitEnded(id),
    filesAsked: async (id, session, { id: field, multiple, folder, accept }) => {
      const view = views.get(id);
      const kind = folder ? "folder" : "files";
      const question = { kind, multiple, filters: filtersOf(accept), signal: view?.dialogs.signal } as const;
      const files = view && (await askForFiles(view.window, question));
      if (files?.length) order("setFiles", session, field, files);
    },
    saveAsked: async (id, guid, name, site) => {
      // A dialog for a page that is out of sight would cover something else.
      const view = (await inSight(id)) ? views.get(id) : undefined;
      const title = i18n.t("保存来自“{a}”的文件", { a: site });
      const question = { kind: "save", title, path: name, filters: filtersFor(name) } as const;
      const asked = view && askForFiles(view.window, { ...question, signal: view.dialogs.signal });
      const [place] = (await asked?.catch((error) => fault(`No dialog for saving a file: ${error}`))) ?? [];
      order("saveDownload", guid, place);
    },
    windowWritten: async (id, target, url) => {
      const opener = views.get(id);
      if (!opener) return;
      const { window, options } = opener;
      const written = ++lastId;
      const state = { ...NOTHING_LOADED, url };
      views.set(written, { ...newView(window, options), state, opened: Promise.resolve(), missed: [] });
      order("open", written, await handleOf(window), options, target);
      tell(id, opener.state, ["newWindow", { url, written, opener: opener.state.url }]);
    },
    keyPressed: (id, key) => {
      const window = views.get(id)?.window;
      if (window) listener?.(window, key);
    },
    answered: (question, answer) => {
      const asked = questions.get(question);
      questions.delete(question);
      if ("failure" in answer) asked?.reject(new Error(answer.failure));
      else asked?.resolve(answer.value);
    },
    ended: () => {
      worker = undefined;
      for (const { reject } of questions.values()) reject(new Error("The browser has ended"));
      questions.clear();
      for (const [id, view] of views) {
        view.opened = undefined;
        view.dialogs.abort();
        view.dialogs = new AbortController();
        if (!isQuitting) tell(id, view.state, ["crashed"]);
      }
    },
  };

  function tell(id: WebViewId, state: WebViewState, event: AnyWebViewEvent) {
    const view = views.get(id);
    if (!view) return;
    view.state = state;
    // only this thread knows whether the window is hidden
    if (event[0] === "message") event[1].isInSight = isSeen(view);
    if (event[0] === "frontAsked") view.window.present();
    if (!view.missed) view.window.send("webViewEvent", id, state, event);
    else if (view.missed.length < MOST_MISSED) view.missed.push([state, event]);
  }

  const isSeen = ({ place, window }: HeldView) =>
    place?.isShown === true && window.isVisible() && !window.isMinimized();

  /** To be called when the view, or its window, may have come into sight. */
  function tellSeen(view: HeldView): void {
    if (!view.seen || !isSeen(view)) return;
    view.seen.resolve(true);
    view.seen = undefined;
  }

  async function inSight(id: WebViewId): Promise<boolean> {
    const view = views.get(id);
    if (!view || isSeen(view)) return view !== undefined;
    view.seen ??= Promise.withResolvers();
    return view.seen.promise;
  }

  async function openView(id: WebViewId, { window, options, place }: HeldView): Promise<void> {
    if (isQuitting) throw new Error("The client ends");
    await cleared;
    worker ??= start();
    order("open", id, await handleOf(window), options);
    if (place) lay(id);
  }

  /** Our pages and the other browser may use different units, so the place goes there in pixels. */
  function lay(id: WebViewId) {
    const view = views.get(id);
    if (!view?.place || !view.opened) return;
    const { bounds, covered, ...how } = view.place;
    const factor = scaleFactor();
    const inPixels = { bounds: scaled(bounds, factor), covered: covered.map((part) => scaled(part, factor)) };
    order("place", id, { ...how, ...inPixels, isInSight: isSeen(view) });
  }

  const answers: { [Name in keyof HostQuestions]: (...args: HostQuestions[Name]["args"]) => unknown } = {
    judge: (request) => {
      const view = request.view !== undefined && views.get(request.view);
      return judges?.judge({ ...request, isInSight: view ? isSeen(view) : false });
    },
    proxyAccount: (origin) => judges?.proxyAccount(origin),
    isOwnSite: (url) => judges?.isOwnSite(url) ?? false,
    mayUse: (request) => {
      const window = views.get(request.view)?.window;
      return window ? judges?.mayUse({ ...request, window }) : false;
    },
    proxy: () => judges?.proxy(),
  };

  const decide = async (name: keyof HostQuestions, args: unknown[]) =>
    (answers[name] as (...args: unknown[]) => unknown)(...args);

  async function ask<Name extends "operate" | "move" | "setProxy" | "setCookies">(
    name: Name,
    ...args: WebOrders[Name] extends [question: number, ...rest: infer Rest] ? Rest : never
  ): Promise<unknown> {
    const question = ++lastQuestion;
    const asked = Promise.withResolvers<unknown>();
    questions.set(question, asked);
    worker?.postMessage({ order: name, args: [question, ...args] });
    return asked.promise;
  }

  function start(): Worker {
    const workerData: WebWorkerData = { ...options, language: i18n.locale };
    const started = new Worker(new URL("./worker.ts", import.meta.url), { workerData });
    started.on("message", ({ report, args }: WebReportMessage) =>
      (reports[report] as (...args: unknown[]) => void)(...args),
    );
    started.on("error", (error) => fault(`The thread of foreign pages has failed: ${error.stack}`));
    ended = new Promise((resolve) => started.once("exit", () => resolve()));
    return started;
  }

  function follow(window: ShellWindow) {
    if (followed.has(window)) return;
    followed.add(window);
    const closeViews = (hasGone: (view: HeldView) => boolean) => {
      for (const [id, view] of views)
        if (view.window === window && hasGone(view)) webViews.operate(window, id, ["close"]).catch(() => {});
    };
    window.on("closed", () => closeViews(() => true));
    for (const event of ["show", "restore", "hide", "minimize"] as const)
      window.on(event, () => {
        for (const [id, view] of views) {
          if (view.window !== window) continue;
          tellSeen(view);
          lay(id);
        }
      });
    // The page that had opened these views was loaded again and no longer knows them. Views that are moving here stay.
    window.on("dom-ready", () => closeViews(({ missed }) => !missed));
  }

  const viewIn = (window: ShellWindow, id: WebViewId) => {
    const view = views.get(id);
    return view?.window === window ? view : undefined;
  };

  const webViews: ShellWebViews = {
    async open(window, options) {
      const id = ++lastId;
      const view = newView(window, options);
      views.set(id, view);
      follow(window);
      view.opened = openView(id, view);
      await view.opened;
      return id;
    },
    place(window, id, place) {
      const view = viewIn(window, id);
      if (!view) return;
      view.place = place;
      tellSeen(view);
      lay(id);
    },
    leave(window, id) {
      const view = viewIn(window, id);
      if (view) view.missed ??= [];
    },
    async move(id, window) {
      const view = views.get(id);
      if (!view?.missed) return;
      view.window = window;
      view.place = undefined;
      follow(window);
      if (!view.opened) return; // the browser has ended, and the next order opens the view in the new window
      await view.opened;
      await ask("move", id, await handleOf(window));
      lay(id);
    },
    take(window, id) {
      const view = viewIn(window, id);
      const missed = view?.missed ?? [];
      if (view) view.missed = undefined;
      for (const [state, event] of missed) window.send("webViewEvent", id, state, event);
      return view?.state;
    },
    async unsaved() {
      const found = [...views].map(async ([id, { window, opened, state }]) => {
        const asksToStay = opened && state.url && (await ask("operate", id, ["asksToStay"]).catch(() => false));
        return asksToStay ? [{ window, title: state.title }] : [];
      });
      return (await Promise.all(found)).flat();
    },
    async operate(window, id, operation) {
      const [name] = operation;
      // Answers to messages of a web page also come from the window in which the view was before.
      const view = name === "send" ? views.get(id) : viewIn(window, id);
      if (!view) throw new Error("The window has no such view");
      if (name === "close") {
        views.delete(id);
        view.dialogs.abort();
        view.seen?.resolve(false);
      }
      if (name === "close" && !view.opened) return undefined;
      // After the browser has ended there is no page to reload, so its address is loaded.
      const wanted: AnyWebViewOperation = !view.opened && name === "reload" ? ["load", view.state.url] : operation;
      view.opened ??= openView(id, view);
      await view.opened;
      return ask("operate", id, wanted);
    },
    grantFile(window, id, place, address, path) {
      if (viewIn(window, id)) order("grantFile", id, place, address, path);
    },
    onKey: (heard) => {
      listener = heard;
    },
    takeKeys: async (window) => {
      if (worker) order("takeKeys", await handleOf(window));
    },
  };

  async function quit(): Promise<void> {
    order("quit");
    await ended;
  }

  const webSession: ShellWebSession = {
    inSight,
    serve: (served) => {
      judges = served;
    },
    async setProxy(proxy) {
      if (worker) await ask("setProxy", proxy); // a browser that is started later asks for the proxy itself
    },
    async setCookies(cookies) {
      await cleared;
      worker ??= start();
      await ask("setCookies", cookies);
    },
    clear() {
      // Sites can store data in many ways, all of which are in this folder. It contains nothing else.
      cleared = quit().then(() => rm(options.profileDir, { recursive: true, force: true, maxRetries: 5 }));
      return cleared;
    },
  };

  return {
    webViews,
    webSession,
    /** To be called when the scale may have changed. */
    layAnew() {
      for (const id of views.keys()) lay(id);
    },
    quit() {
      isQuitting = true;
      return quit();
    },
  };
}

const newView = (window: ShellWindow, options: WebViewOptions): HeldView => ({
  window,
  options,
  state: NOTHING_LOADED,
  dialogs: new AbortController(),
});

/** The filters for saving a file: any name, or only names with the file's own extension. */
function filtersFor(name: string): FileFilter[] {
  const [, extension] = /\.([^.]+)$/.exec(name.toLowerCase()) ?? [];
  const own = extension && { name: i18n.t("{a}文件", { a: extension }), extensions: [extension] };
  return [{ name: "ALL", extensions: ["*"] }, ...(own ? [own] : [])];
}
