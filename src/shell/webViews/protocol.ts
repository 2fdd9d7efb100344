import type { WindowKey } from "../../bridge/hotKeys.ts";
import type {
  AnyWebViewEvent,
  AnyWebViewOperation,
  FramePlace,
  WebViewId,
  WebViewOptions,
  WebViewPlace,
  WebViewState,
} from "../../bridge/webView.ts";
import type { Locale } from "../../common/texts.ts";
import type { FileField } from "../protocol.ts";
import type { ProxyAccount, WebCookie, WebProxy, WebRequest, WebVerdict, WebWish } from "../webSession.ts";
import type { XWindow } from "../xConnection.ts";

/** What the host's thread tells that of foreign pages. Places are in pixels. */
export interface WebOrders {
  /** With a page that is there already, by the name of its window in "windowWritten". */
  open: [id: WebViewId, ours: XWindow, options: WebViewOptions, written?: string];
  place: [id: WebViewId, place: WebViewPlace];
  /** Into another of our windows. */
  move: [question: number, id: WebViewId, ours: XWindow];
  operate: [question: number, id: WebViewId, operation: AnyWebViewOperation];
  lend: [id: WebViewId, place: FramePlace, address: string, path: string];
  /** Answers a page's file field. */
  setFiles: [session: string | undefined, field: number, files: string[]];
  /** Where to, or nowhere. */
  saveDownload: [guid: string, place: string | undefined];
  /** Somebody uses this window's own page: the keys are its again. */
  takeKeys: [ours: XWindow];
  setProxy: [question: number, proxy: WebProxy];
  setCookies: [question: number, cookies: readonly WebCookie[]];
  /** The answer to what this thread has asked. */
  decided: [question: number, answer: { value: unknown } | { failure: string }];
  quit: [];
}

export interface WebReports {
  event: [id: WebViewId, state: WebViewState, event: AnyWebViewEvent];
  asked: [question: number, name: keyof HostQuestions, args: unknown[]];
  visitEnded: [id: WebViewId];
  filesAsked: [id: WebViewId, session: string | undefined, field: FileField];
  saveAsked: [id: WebViewId, guid: string, name: string];
  /** Its page has opened a window and writes there itself. */
  windowWritten: [id: WebViewId, target: string, url: string];
  keyPressed: [id: WebViewId, key: WindowKey];
  answered: [question: number, answer: { value: unknown } | { failure: string }];
  /** The browser of foreign pages has gone, and all views with it. */
  ended: [];
}

/** What the host decides for web pages. */
export interface HostQuestions {
  judge: { args: [request: WebRequest]; answer: WebVerdict };
  proxyAccount: { args: [origin: string]; answer: ProxyAccount | undefined };
  mayUse: { args: [wish: Omit<WebWish, "window">]; answer: boolean };
  proxy: { args: []; answer: WebProxy };
}

export type WebOrderMessage = { [Name in keyof WebOrders]: { order: Name; args: WebOrders[Name] } }[keyof WebOrders];
export type WebReportMessage = {
  [Name in keyof WebReports]: { report: Name; args: WebReports[Name] };
}[keyof WebReports];

export interface WebWorkerData extends WebWorkerOptions {
  language: Locale;
}

export interface WebWorkerOptions {
  profileDir: string;
  switches: string[];
  debuggingPort: boolean;
}
