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
import type { FaultReports } from "../faults.ts";
import type { FileField } from "../protocol.ts";
import type { PermissionRequest, ProxyAccount, WebCookie, WebProxy, WebRequest, WebVerdict } from "../webSession.ts";
import type { XWindow } from "../xConnection.ts";

/** The place of a view in pixels. */
export interface PlaceOfRegion extends WebViewPlace {
  /** False also while our window is hidden or minimised. */
  isInSight: boolean;
}

/** The orders of the host's main thread to the thread of foreign pages. Positions and sizes are in pixels. */
export interface WebOrders {
  /** `written` is the browser's id of a page that is open already, as reported by "windowWritten". */
  open: [id: WebViewId, ours: XWindow, options: WebViewOptions, written?: string];
  place: [id: WebViewId, place: PlaceOfRegion];
  /** Moves the view into another of our windows. */
  move: [question: number, id: WebViewId, ours: XWindow];
  operate: [question: number, id: WebViewId, operation: AnyWebViewOperation];
  grantFile: [id: WebViewId, place: FramePlace, address: string, path: string];
  /** Sets the files of a page's file field. */
  setFiles: [session: string | undefined, field: number, files: string[]];
  /** The chosen path for a download, or nothing if the person has cancelled it. */
  saveDownload: [guid: string, place: string | undefined];
  /** Gives the keyboard focus back to the window's own page. */
  takeKeys: [ours: XWindow];
  setProxy: [question: number, proxy: WebProxy];
  setCookies: [question: number, cookies: readonly WebCookie[]];
  /** The answer to a question of this thread. */
  decided: [question: number, answer: { value: unknown } | { failure: string }];
  quit: [];
}

export interface WebReports extends FaultReports {
  event: [id: WebViewId, state: WebViewState, event: AnyWebViewEvent];
  asked: [question: number, name: keyof HostQuestions, args: unknown[]];
  visitEnded: [id: WebViewId];
  filesAsked: [id: WebViewId, session: string | undefined, field: FileField];
  /** `site` is the host of the page that offers the file. */
  saveAsked: [id: WebViewId, guid: string, name: string, site: string];
  /** A page has opened a window and writes its content itself. */
  windowWritten: [id: WebViewId, target: string, url: string];
  keyPressed: [id: WebViewId, key: WindowKey];
  answered: [question: number, answer: { value: unknown } | { failure: string }];
  /** The browser of foreign pages has ended, and all its pages are gone. */
  ended: [];
}

/** The decisions about web pages that the host makes. */
export interface HostQuestions {
  judge: { args: [request: WebRequest]; answer: WebVerdict };
  proxyAccount: { args: [origin: string]; answer: ProxyAccount | undefined };
  isOwnSite: { args: [url: string]; answer: boolean };
  mayUse: { args: [request: Omit<PermissionRequest, "window">]; answer: boolean };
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
