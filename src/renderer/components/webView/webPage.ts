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

/** Known facts about a web page that is to be shown. */
export interface WebviewOption {
  url: string;
  title: string;
  /** Keeps this title, whatever the page's own is. */
  showFixedTitle?: boolean;
  /** Used when the page is forwarded or kept. */
  description?: string;
  previewImageUrl?: string;
  /** Opened from a chat with people of other companies. */
  isFromOutConv?: boolean;
  /** A form that another page has filled in for this one. */
  post?: PostedForm;
  storage?: VisitStorage;
  showHeader?: boolean;
  /** The page comes from another window, as it is. */
  moved?: MovedPage;
  /** The tab that shows the page. */
  tag?: WorkbenchTag;
}

export interface WebviewNav extends WebPageHeader {
  /** Used instead of the client's forwarding, when the page wants to decide what is sent. */
  forward?: () => void;
  /** Told when the person has copied the address. */
  copied?: () => void;
}

/** The view that holds the page. */
export interface WebViewHandle {
  load(url: string, options?: LoadOptions): Promise<unknown>;
  /** If a form would have to be sent again, the view only reports "formHeld" without `withForm`. */
  reload(how?: { withForm: boolean }): Promise<unknown>;
  stop(): Promise<unknown>;
  endHanging(): Promise<unknown>;
  goBack(): Promise<unknown>;
  goForward(): Promise<unknown>;
  canGoBack(): boolean;
  canGoForward(): boolean;
  run(script: string): Promise<unknown>;
  runApart(script: string): Promise<unknown>;
  send(frame: WebFrameId, channel: string, ...args: unknown[]): Promise<unknown>;
  currentUrl(): string;
  /** Whether its tab is the one that is shown. */
  isShown(): boolean;
  /** Whether a site may use this function of the client. The person may be asked. */
  mayUse(origin: string, use: WebUse): Promise<boolean>;
  /** Whether the latest click in the page has opened nothing yet. From now on it has. */
  spendClick(uses: number): Promise<boolean>;
  /** Lets the frame show a file under this address, until its page goes elsewhere. */
  grantFile(place: FramePlace, address: string, path: string): Promise<void>;
  edit(role: EditRole): Promise<unknown>;
  focus(): Promise<unknown>;
  closeDevTools(): Promise<unknown>;
  /** Asks the page whether closing it would lose something. */
  asksToStay(): Promise<boolean>;
  /** Prepares the page for another window, which also gets its next events. */
  leave(): Promise<WebViewId>;
  /** Called when no other window has taken the page. */
  stay(): Promise<unknown>;
}
