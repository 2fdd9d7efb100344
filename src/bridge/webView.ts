import type { Bounds, Point } from "./geometry.ts";
import type { EditRole } from "./menu.ts";
import type { AppId } from "./workbench.ts";

/** A foreign page inside one of our windows. Counted up by the host and never used again in one run. */
export type WebViewId = number;

/** Names a frame of a view's page for as long as its document is there. */
export type WebFrameId = string;

/**
 * Whose cookies and storage it has. Each side view has its own, which go with it, and so has the page of an identity
 * provider: nothing of the client reaches these two.
 */
export type WebSessionName = "webview" | "side" | "signIn";

export interface WebViewOptions {
  session: WebSessionName;
  /** Empty for the browser's own. */
  userAgent?: string;
}

/** Something that lies over a view, with the radius of its corners. */
export interface CoveringPart extends Bounds {
  corner: number;
  /** The view is seen through it, but takes no clicks there. */
  isClear?: boolean;
}

/** Where in the window's page it shows, and what of that page lies over it. */
export interface WebViewPlace {
  bounds: Bounds;
  isShown: boolean;
  /** Measured like `bounds`. */
  covered: CoveringPart[];
  /** A dialog wants to be answered first: clicks reach our page alone. */
  isBarred: boolean;
}

/** What a site has kept for somebody's visit goes along into a window that its page opens, and nowhere else. */
export interface VisitStorage {
  origin: string;
  items: Record<string, string>;
}

/** A form that a page has posted into a new window. */
export interface PostedForm {
  /** In base 64. */
  body: string;
  contentType: string;
  /** The site that the page is from. */
  origin?: string;
  /** It holds files, and goes out from this window of the browser's. */
  sentBy?: string;
}

export interface LoadOptions {
  storage?: VisitStorage;
  post?: PostedForm;
  /** Of the first request. */
  headers?: Record<string, string>;
  /** From now on. */
  userAgent?: string;
}

/** A file that a page has handed out, on its way to where the person wants it. */
export interface WebDownload {
  id: string;
  name: string;
  /** "leftOut": too many others wait for their turn. */
  state: "running" | "saved" | "cancelled" | "failed" | "diskFull" | "leftOut";
  received: number;
  /** 0 when the site does not say. */
  total: number;
}

/** As the host takes it for another session. */
export interface WebViewCookie {
  url: string;
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite: string;
  /** Seconds. Without it the cookie ends with the browser. */
  expirationDate?: number;
}

export type DragStep = "dragEnter" | "dragOver" | "dragLeave" | "drop";

/** Until they are dropped, browsers say no more of them than of what kind they are, and how many. */
export interface DraggedThings {
  files: string[];
  text?: string;
}

/** What is asked of a view, with its answer. */
export interface WebViewOperations {
  load: { args: [url: string, options?: LoadOptions]; answer: void };
  /** Where the page is the answer to a form, that is sent again only `withForm`. Else "formHeld" tells of it. */
  reload: { args: [how?: { withForm: boolean }]; answer: void };
  stop: { args: []; answer: void };
  goBack: { args: []; answer: void };
  goForward: { args: []; answer: void };
  /** Where the caret is, or with what is selected. */
  edit: { args: [role: EditRole]; answer: void };
  /** In the page's top frame; what comes of it has to be plain data. Fails with the script, or when it takes too long. */
  run: { args: [script: string]; answer: unknown };
  /** A message on a channel of the script that runs before the page's own. A frame that has gone hears nothing. */
  send: { args: [frame: WebFrameId, channel: string, ...args: unknown[]]; answer: void };
  /** Of the identity provider, for the organisation's sites. Others are not told. */
  cookies: { args: []; answer: WebViewCookie[] };
  /** Somebody drags something there from elsewhere, in pixels of the page. */
  drag: { args: [step: DragStep, place: Point, what: DraggedThings]; answer: void };
  cancelDownload: { args: [id: string]; answer: void };
  /** The keys go to the page. */
  focus: { args: []; answer: void };
  openDevTools: { args: []; answer: void };
  closeDevTools: { args: []; answer: void };
  /** The page hears that somebody wants to close it. Whether it has something to lose, and wants them asked first. */
  asksToStay: { args: []; answer: boolean };
  /** Nobody is asked. */
  close: { args: []; answer: void };
}

/** What can be read of a view at any time. */
export interface WebViewState {
  url: string;
  title: string;
  canGoBack: boolean;
  canGoForward: boolean;
}

export interface WebLoadFailure {
  /** "ERR_NAME_NOT_RESOLVED" */
  name: string;
  url: string;
}

export interface NewWebWindow {
  url: string;
  post?: PostedForm;
  /** The page's own script writes what stands there. It is there already, and goes into the tab as it stands. */
  written?: WebViewId;
  /** Of the page that asks. */
  opener: string;
  /** As that page would have it: its window's place, and its name until it has a title. */
  wants?: Partial<Bounds> & { title?: string };
}

export interface FramePlace {
  frame: WebFrameId;
  /** Changes whenever the page around it goes elsewhere, also within its document. */
  visit: string;
}

export interface WebFrameMessage extends FramePlace {
  channel: string;
  args: unknown[];
  /** "https://example.com"; "null" for a document that belongs to no site. */
  origin: string;
  /** It is the page itself, not one that stands in it. */
  isPage: boolean;
  /** How often somebody has clicked or typed in the view by then. */
  uses: number;
}

/** What happens to a view. */
export interface WebViewEvents {
  /** The document has been read. */
  ready: [];
  loadStarted: [];
  loadStopped: [];
  loadFinished: [];
  /** Of the page itself, not of a frame in it. The view shows nothing until the next one has arrived. */
  loadFailed: [failure: WebLoadFailure];
  /** The top frame shows another document. */
  committed: [url: string];
  navigatedInPage: [url: string];
  titleChanged: [title: string];
  faviconChanged: [urls: string[]];
  newWindow: [wanted: NewWebWindow];
  /** The page goes to an address that no page has: of a mail, of another program. It stays where it is. */
  willNavigate: [url: string, isPage: boolean];
  message: [message: WebFrameMessage];
  downloadChanged: [download: WebDownload];
  /** The page wants the whole screen for a part of it, or no longer. */
  screenFilled: [isFull: boolean];
  /** To load the page again, its form would have to be sent once more. It stays as it is. */
  formHeld: [];
  /** Somebody has turned to the page: the keys are its own from now on. */
  entered: [];
  /** The page closes itself. */
  closeAsked: [];
  crashed: [];
}

export type AnyWebViewEvent = {
  [Name in keyof WebViewEvents]: [name: Name, ...args: WebViewEvents[Name]];
}[keyof WebViewEvents];

export type AnyWebViewOperation = {
  [Name in keyof WebViewOperations]: [name: Name, ...args: WebViewOperations[Name]["args"]];
}[keyof WebViewOperations];

/** What the client shows above a page. The page may hide some of the entries, and show them again. */
export interface WebPageHeader {
  title: string;
  canGoBack: boolean;
  canGoForward: boolean;
  showLoading: boolean;
  /** The page's address asks for a header without tools. */
  forceHideMenu: boolean;
  showCopyItem: boolean;
  showShareItem: boolean;
  showBrowserItem: boolean;
  showcollectionItem: boolean;
}

/** What a page's scripts have got of the client: it is theirs as long as the page stands where it stands. */
export interface WebPageRights {
  visit: string;
  sites: { name: string; granted: string[]; files: { base: number; paths: string[] } }[];
  /** As which application each site has identified itself. */
  agents: [origin: string, app: AppId][];
  /** By which the page itself wants to be told of something. */
  wishes: WebFrameMessage[];
  isMarkWanted: boolean;
}

/** A page that goes into another window as it stands, with all that one of ours has come to know of it. */
export interface MovedPage {
  view: WebViewId;
  header: WebPageHeader;
  /** The header has got its entries. */
  hasStarted: boolean;
  failure?: string;
  /** To which it was led first. */
  firstAddress: string;
  rights: WebPageRights;
}

/** What a page wants of the client beside its own place. The organisation's sites may, others only when the person agrees. */
export type WebUse = "clipboard-read" | "calls" | "programs";

export interface WebViewRequests {
  open_web_view: { args: [options: WebViewOptions]; answer: WebViewId };
  /** Fails for a view of another window. */
  web_view: { args: [view: WebViewId, operation: AnyWebViewOperation]; answer: unknown };
  /** From now on what happens to the view is kept for whoever takes it: its page moves into another window. */
  leave_web_view: { args: [view: WebViewId]; answer: void };
  /** It is this window's by now, or has stayed there. Nothing when it has gone. */
  take_web_view: { args: [view: WebViewId]; answer: WebViewState | undefined };
  may_web_page: { args: [view: WebViewId, origin: string, use: WebUse]; answer: boolean };
  /** From now on the document in this frame can show the picture under this address, until its page goes elsewhere. */
  lend_picture: { args: [view: WebViewId, place: FramePlace, address: string, path: string]; answer: void };
  /** A file for somebody who gets no path, in base 64. */
  read_chosen_file: { args: [path: string]; answer: string };
}

export interface WebViewMessages {
  placeWebView: [view: WebViewId, place: WebViewPlace];
  /** Somebody uses our own page: the keys are no longer the view's. */
  leaveWebViews: [];
}

export interface WebViewPageMessages {
  webViewEvent: [view: WebViewId, state: WebViewState, event: AnyWebViewEvent];
}
