import type { Bounds, Point } from "./geometry.ts";
import type { EditRole } from "./menu.ts";
import type { AppId } from "./workbench.ts";

/** The id of a foreign page inside one of our windows. Counted up by the host, and never used twice in one run. */
export type WebViewId = number;

/** The id of a frame in a foreign page, valid as long as the frame's document. */
export type WebFrameId = string;

/**
 * The browser session of a view, with its cookies and storage. Each side view has its own, which is deleted with it,
 * and so has the page of an identity provider: these two get nothing of the client.
 */
export type WebSessionName = "webview" | "side" | "signIn";

export interface WebViewOptions {
  session: WebSessionName;
  /** Empty for the browser's default. */
  userAgent?: string;
}

/** An element that covers a part of a view, with the radius of its corners. */
export interface CoveringPart extends Bounds {
  corner: number;
  /** The view can be seen below it, but gets no clicks there. */
  isClear?: boolean;
}

/** The area of a view in the window's page, and the elements that cover it. */
export interface WebViewPlace {
  bounds: Bounds;
  isShown: boolean;
  /** In the same units as `bounds`. */
  covered: CoveringPart[];
  /** A dialog is open, so the view gets no clicks. */
  isBarred: boolean;
}

/** The session storage of a site. It is copied only into windows that the site's own page opens. */
export interface VisitStorage {
  origin: string;
  items: Record<string, string>;
}

/** A form that a page has sent into a new window. */
export interface PostedForm {
  /** In base 64. */
  body: string;
  contentType: string;
  /** The site of the page that has sent it. */
  origin?: string;
  /** The form holds files, which only this window of the browser can send. */
  sentBy?: string;
}

export interface LoadOptions {
  storage?: VisitStorage;
  post?: PostedForm;
  /** Sent with the first request only. */
  headers?: Record<string, string>;
  /** Used from now on. */
  userAgent?: string;
}

/** A download from a web page. */
export interface WebDownload {
  id: string;
  name: string;
  /** "leftOut": the download was dropped, because too many are waiting. */
  state: "running" | "saved" | "cancelled" | "failed" | "diskFull" | "leftOut";
  received: number;
  /** 0 when the size is not known. */
  total: number;
}

/** A cookie in the form in which the host copies it to another session. */
export interface WebViewCookie {
  url: string;
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite: string;
  /** In seconds. Without it the cookie is deleted when the browser ends. */
  expirationDate?: number;
}

export type DragStep = "dragEnter" | "dragOver" | "dragLeave" | "drop";

/** What is being dragged. Until it is dropped, browsers only tell the kind and number of things. */
export interface DraggedThings {
  files: string[];
  text?: string;
}

/** Operations on a view, with their answers. */
export interface WebViewOperations {
  /** False when the page before stays, because the person wanted that or the address led to a download. */
  load: { args: [url: string, options?: LoadOptions]; answer: boolean };
  /**
   * With `withForm` a page that has answered a form is loaded by sending the form again. Otherwise the event "formHeld"
   * follows.
   */
  reload: { args: [how?: { withForm: boolean }]; answer: void };
  stop: { args: []; answer: void };
  goBack: { args: []; answer: void };
  goForward: { args: []; answer: void };
  /** Applies to the place of the caret, or to the selection. */
  edit: { args: [role: EditRole]; answer: void };
  /** Runs in the page's top frame. The result has to be plain data. Rejects when the script fails or takes too long. */
  run: { args: [script: string]; answer: unknown };
  /** Runs in the page's top frame, but apart from its scripts: they see nothing that only this one knows. */
  runApart: { args: [script: string]; answer: void };
  /** A message to the script that the client runs before the page's own. Ignored when the frame is gone. */
  send: { args: [frame: WebFrameId, channel: string, ...args: unknown[]]; answer: void };
  /** The cookies that the identity provider has set for the organisation's sites. All others are left out. */
  cookies: { args: []; answer: WebViewCookie[] };
  /** Something is dragged over the view. The position is in pixels of the page. */
  drag: { args: [step: DragStep, place: Point, what: DraggedThings]; answer: void };
  cancelDownload: { args: [id: string]; answer: void };
  /** Gives the page the focus. */
  focus: { args: []; answer: void };
  openDevTools: { args: []; answer: void };
  closeDevTools: { args: []; answer: void };
  /** Tells the page that it is to be closed. Answers whether it wants the person to be asked first. */
  asksToStay: { args: []; answer: boolean };
  /** Ends a page that does not answer. The event "crashed" follows. */
  endHanging: { args: []; answer: void };
  /** Closes the page without a question. */
  close: { args: []; answer: void };
}

/** The current state of a view. */
export interface WebViewState {
  url: string;
  title: string;
  canGoBack: boolean;
  canGoForward: boolean;
}

export interface WebLoadFailure {
  /** For example "ERR_NAME_NOT_RESOLVED". */
  name: string;
  url: string;
}

export interface NewWebWindow {
  url: string;
  post?: PostedForm;
  /**
   * A page that was written by the script of the page which has opened it. It has no address, so the view itself goes
   * into the tab.
   */
  written?: WebViewId;
  /** The address of the page that has asked. */
  opener: string;
  /** What that page has asked for: position, size, and a name until there is a title. */
  wants?: Partial<Bounds> & { title?: string };
}

export interface FramePlace {
  frame: WebFrameId;
  /** Gets a new value whenever the page goes elsewhere, also within its document. */
  visit: string;
}

export interface WebFrameMessage extends FramePlace {
  channel: string;
  args: unknown[];
  /** For example "https://example.com"; "null" for a document without a site. */
  origin: string;
  /** True for the page's top frame. */
  isPage: boolean;
  /** How often the person had clicked or typed in the view by then. */
  uses: number;
  /** Whether some of that was in the page that is shown now. */
  isUsed: boolean;
  /** Whether the person could see the page. */
  isInSight: boolean;
}

/** Events of a view. */
export interface WebViewEvents {
  /** The document is loaded. */
  ready: [];
  loadStarted: [];
  loadStopped: [];
  loadFinished: [];
  /** Only for the page itself, not for its frames. The view is empty until the next page has loaded. */
  loadFailed: [failure: WebLoadFailure];
  /** The top frame shows another document. */
  committed: [url: string];
  navigatedInPage: [url: string];
  titleChanged: [title: string];
  faviconChanged: [urls: string[]];
  newWindow: [wanted: NewWebWindow];
  /**
   * The page, or a frame in it, leads to an address that belongs to another program, such as one for mail. The page
   * stays. `origin` is the site that wants it.
   */
  willNavigate: [url: string, isPage: boolean, origin: string];
  message: [message: WebFrameMessage];
  downloadChanged: [download: WebDownload];
  /** A part of the page wants to fill the screen, or no longer. */
  screenFilled: [isFull: boolean];
  /** The page was not loaded again, because that would send its form again. */
  formHeld: [];
  clicked: [];
  /** The page has the focus now, also if nobody has clicked into it. */
  entered: [];
  /** The page has not answered for a while after a click. */
  hangs: [];
  /** The page wants to be seen, for example because its notice on the desktop was clicked. */
  frontAsked: [];
  /** The page wants to be closed. */
  closeAsked: [];
  crashed: [];
}

export type AnyWebViewEvent = {
  [Name in keyof WebViewEvents]: [name: Name, ...args: WebViewEvents[Name]];
}[keyof WebViewEvents];

export type AnyWebViewOperation = {
  [Name in keyof WebViewOperations]: [name: Name, ...args: WebViewOperations[Name]["args"]];
}[keyof WebViewOperations];

/** The client's header above a page. The page can hide some of the entries. */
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

/** Rights of a page's scripts in the client. They end when the page goes elsewhere. */
export interface WebPageRights {
  visit: string;
  sites: { name: string; granted: string[]; files: { base: number; paths: string[] } }[];
  /** The application as which each site has identified itself. */
  agents: [origin: string, app: AppId][];
  /** Requests by the page to be told of something, such as a click in the header. */
  subscriptions: WebFrameMessage[];
  isMarkWanted: boolean;
}

/** A page that moves into another window as it is, with all that its window knows about it. */
export interface MovedPage {
  view: WebViewId;
  header: WebPageHeader;
  /** The entries of the header are set. */
  hasStarted: boolean;
  failure?: string;
  /** The address that was wanted last, and the one at which that load has ended. */
  askedAddress: string;
  firstAddress: string;
  rights: WebPageRights;
}

/**
 * Uses that need a permission. The organisation's sites have it, for others the person is asked. Nobody is asked for
 * "unbidden": to act without a click in the page, which other sites may not do.
 */
export type WebUse = "clipboard-read" | "calls" | "programs" | "unbidden";

export interface WebViewRequests {
  open_web_view: { args: [options: WebViewOptions]; answer: WebViewId };
  /** Rejects for a view of another window. */
  web_view: { args: [view: WebViewId, operation: AnyWebViewOperation]; answer: unknown };
  /** The page moves into another window: from now on its events are kept for that window. */
  leave_web_view: { args: [view: WebViewId]; answer: void };
  /**
   * Answers the view's state when it has moved into this window, or has stayed in it. Nothing when the view is gone.
   */
  take_web_view: { args: [view: WebViewId]; answer: WebViewState | undefined };
  may_web_page: { args: [view: WebViewId, origin: string, use: WebUse]; answer: boolean };
  /** Whether the click after which a page was used so often has opened nothing yet. From now on it has. */
  spend_web_click: { args: [view: WebViewId, uses: number]; answer: boolean };
  /** Lets the document in this frame show a picture under this address, until its page goes elsewhere. */
  lend_picture: { args: [view: WebViewId, place: FramePlace, address: string, path: string]; answer: void };
  /** The content of a chosen file in base 64, for pages that get no path. */
  read_chosen_file: { args: [path: string]; answer: string };
}

export interface WebViewMessages {
  placeWebView: [view: WebViewId, place: WebViewPlace];
  /** The person uses our own page again, so the view loses the focus. */
  leaveWebViews: [];
}

export interface WebViewPageMessages {
  webViewEvent: [view: WebViewId, state: WebViewState, event: AnyWebViewEvent];
}
