import type { EditRole } from "../../../bridge/menu.ts";
import type {
  FramePlace,
  LoadOptions,
  MovedPage,
  PostedForm,
  VisitStorage,
  WebFrameId,
  WebPageHeader,
  WebUse,
  WebViewId,
} from "../../../bridge/webView.ts";
import type { WorkbenchTag } from "../../../bridge/workbench.ts";

/** What is known of a web page by whoever wants it shown. */
export interface WebviewOption {
  url: string;
  title: string;
  /** Whatever the page calls itself. */
  showFixedTitle?: boolean;
  /** For whoever passes the page on or keeps it. */
  description?: string;
  previewImageUrl?: string;
  /** The page was opened from a chat with people outside. */
  isFromOutConv?: boolean;
  /** The form that another page has filled in for it. */
  post?: PostedForm;
  storage?: VisitStorage;
  showHeader?: boolean;
  /** It comes from another window, as it stands. */
  moved?: MovedPage;
  /** The tab in which it shows. */
  tag?: WorkbenchTag;
}

export interface WebviewNav extends WebPageHeader {
  /** In the place of ours, when the page wants to say itself what is passed on. */
  forward?: () => void;
}

/** The view that holds the page. */
export interface WebViewHandle {
  load(url: string, options?: LoadOptions): Promise<unknown>;
  /** Whoever has sent a form for the page is asked before that goes out again: the view tells "formHeld". */
  reload(how?: { withForm: boolean }): Promise<unknown>;
  stop(): Promise<unknown>;
  goBack(): Promise<unknown>;
  goForward(): Promise<unknown>;
  canGoBack(): boolean;
  canGoForward(): boolean;
  run(script: string): Promise<unknown>;
  send(frame: WebFrameId, channel: string, ...args: unknown[]): Promise<unknown>;
  currentUrl(): string;
  /** Whether a site may have this of the client. Whoever sits there may be asked. */
  mayUse(origin: string, use: WebUse): Promise<boolean>;
  /** Lets the frame show a file under this address, as long as its page stands where it stands. */
  lend(place: FramePlace, address: string, path: string): Promise<void>;
  edit(role: EditRole): Promise<unknown>;
  focus(): Promise<unknown>;
  closeDevTools(): Promise<unknown>;
  /** Somebody wants to close the page, which may have something to lose. */
  asksToStay(): Promise<boolean>;
  /** Whatever happens to the page from now on is for the window that takes it. */
  leave(): Promise<WebViewId>;
  /** No other window has taken it. */
  stay(): Promise<unknown>;
}
