import type { AnyWebViewEvent, LoadOptions, WebViewId, WebViewOptions, WebViewState } from "../../bridge/webView.ts";
import type { XWindow } from "../xConnection.ts";
import type { PageWindow } from "./pageWindows.ts";
import type { Region } from "./regions.ts";
import { report } from "./report.ts";

export interface View {
  readonly id: WebViewId;
  readonly options: WebViewOptions;
  readonly region: Region;
  /** Nothing once the page has closed itself. */
  page: PageWindow | undefined;
  state: WebViewState;
  /** What its next document is to be asked for with. */
  loads?: LoadOptions & { url: string };
  /** It begins with an empty page of ours, which nobody hears of. */
  shows: "nothing" | "nothingYet" | "page" | "failure";
  /** Ends when our page has heard which page is there by now. What that one says has to wait. */
  arrival: Promise<void>;
  /** How often a person has clicked or typed in it. */
  uses: number;
  /** How often that was when it heard that somebody wants to close it. */
  closedAt?: number;
  /** A person has asked for a menu there, and has not got it yet. */
  isMenuWanted?: boolean;
  /** Since our page has loaded it, it has led to another program. */
  hasLeft?: boolean;
  fillsScreen?: boolean;
  /** It is loaded again, and may not send the form once more that the site has answered with this page. */
  holdsForm?: boolean;
  userAgent?: string;
}

export const views = new Map<WebViewId, View>();

const viewBy = (has: (view: View) => boolean) => [...views.values()].find(has);
export const viewOfTarget = (target: string | undefined) => viewBy(({ page }) => page?.target === target);
export const viewOfSession = (session: string | undefined) => viewBy(({ page }) => page?.session === session);

export const viewOfWindow = (window: XWindow) => viewBy(({ page }) => page?.window === window);

export function retitled(view: View, title: string): void {
  if (view.shows !== "page" || view.state.title === title) return;
  view.state = { ...view.state, title };
  tell(view, "titleChanged", title);
}

export function tell({ id, state }: View, ...event: AnyWebViewEvent): void {
  report("event", id, state, event);
}
