import { rm } from "node:fs/promises";
import { Worker } from "node:worker_threads";
import type { AnyWebViewEvent, WebViewId, WebViewState } from "../../bridge/webView.ts";
import { scaled } from "../displays.ts";
import type { ShellWebViews, ShellWindow } from "../types.ts";
import type { ShellWebSession, WebJudges } from "../webSession.ts";
import type { XWindow } from "../xConnection.ts";
import type {
  HostQuestions,
  WebOrderMessage,
  WebOrders,
  WebReportMessage,
  WebReports,
  WebWorkerOptions,
} from "./protocol.ts";

interface Surroundings {
  options: WebWorkerOptions;
  handleOf(window: ShellWindow): Promise<XWindow>;
  scaleFactor(): number;
}

/** Foreign pages in our windows. Their browser starts with the first of them. */
export function createWebViews({ options, handleOf, scaleFactor }: Surroundings) {
  const windows = new Map<WebViewId, ShellWindow>();
  const followed = new WeakSet<ShellWindow>();
  const questions = new Map<number, PromiseWithResolvers<unknown>>();
  let worker: Worker | undefined;
  let ended = Promise.resolve();
  /** What somebody has left behind goes before the next page opens. */
  let cleared = Promise.resolve();
  let judges: WebJudges | undefined;
  let lastId = 0;
  let lastQuestion = 0;

  const order = <Name extends keyof WebOrders>(name: Name, ...args: WebOrders[Name]) =>
    worker?.postMessage({ order: name, args } as WebOrderMessage);

  const reports: { [Name in keyof WebReports]: (...args: WebReports[Name]) => void } = {
    event: tell,
    asked: async (question, name, args) => {
      const answer = await decide(name, args).then(
        (value) => ({ value }),
        (error) => ({ failure: String(error) }),
      );
      order("decided", question, answer);
    },
    visitEnded: (id) => judges?.visitEnded(id),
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
    },
  };

  function tell(id: WebViewId, state: WebViewState, event: AnyWebViewEvent) {
    windows.get(id)?.send("webViewEvent", id, state, event);
  }

  const answers: { [Name in keyof HostQuestions]: (...args: HostQuestions[Name]["args"]) => unknown } = {
    judge: (request) => judges?.judge(windows.get(request.view ?? 0), request),
    proxyAccount: (origin) => judges?.proxyAccount(origin),
    mayUse: (wish) => {
      const window = windows.get(wish.view);
      return window ? judges?.mayUse({ ...wish, window }) : false;
    },
    proxy: () => judges?.proxy(),
  };

  const decide = async (name: keyof HostQuestions, args: unknown[]) =>
    (answers[name] as (...args: unknown[]) => unknown)(...args);

  async function ask<Name extends "operate" | "setProxy" | "setCookies">(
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
    const started = new Worker(new URL("./worker.ts", import.meta.url), { workerData: options });
    started.on("message", ({ report, args }: WebReportMessage) =>
      (reports[report] as (...args: unknown[]) => void)(...args),
    );
    started.on("error", (error) => console.error(error));
    ended = new Promise((resolve) => started.once("exit", () => resolve()));
    return started;
  }

  function follow(window: ShellWindow) {
    if (followed.has(window)) return;
    followed.add(window);
    const closeViews = () => {
      for (const [id, its] of windows) if (its === window) webViews.operate(window, id, ["close"]).catch(() => {});
    };
    window.on("closed", closeViews);
    window.on("dom-ready", closeViews); // the page that had opened them has gone
  }

  const isIn = (window: ShellWindow, id: WebViewId) => windows.get(id) === window;

  const webViews: ShellWebViews = {
    async open(window, options) {
      await cleared;
      worker ??= start();
      judges?.opened(window);
      const id = ++lastId;
      const ours = await handleOf(window);
      windows.set(id, window);
      follow(window);
      order("open", id, ours, options);
      return id;
    },
    place(window, id, { bounds, covered, ...how }) {
      if (!isIn(window, id)) return;
      const factor = scaleFactor();
      const inPixels = { bounds: scaled(bounds, factor), covered: covered.map((part) => scaled(part, factor)) };
      order("place", id, { ...how, ...inPixels });
    },
    async operate(window, id, operation) {
      if (!isIn(window, id)) throw new Error("The window has no such view");
      const answer = ask("operate", id, operation);
      if (operation[0] === "close") windows.delete(id);
      return answer;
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
    serve: (served) => {
      judges = served;
    },
    async setProxy(proxy) {
      if (worker) await ask("setProxy", proxy); // a browser that starts asks for it
    },
    async setCookies(cookies) {
      await cleared;
      worker ??= start();
      await ask("setCookies", cookies);
    },
    clear() {
      // Sites keep things in a dozen ways. All of them lie here, and nothing else does.
      cleared = quit().then(() => rm(options.profileDir, { recursive: true, force: true, maxRetries: 5 }));
      return cleared;
    },
  };

  return { webViews, webSession, quit };
}
