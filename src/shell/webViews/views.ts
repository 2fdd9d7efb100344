import type { AnyWebViewEvent, LoadOptions, WebViewId, WebViewOptions, WebViewState } from "../../bridge/webView.ts";
import type { XWindow } from "../xConnection.ts";
import type { PageWindow } from "./pageWindows.ts";
import type { Region } from "./regions.ts";
import { report } from "./report.ts";

export interface View {
  readonly id: WebViewId;
  readonly options: WebViewOptions;
  readonly region: Region;
  /** Missing when the page has closed itself or has crashed. */
  page: PageWindow | undefined;
  state: WebViewState;
  /** Options for the next document that is loaded. */
  loads?: LoadOptions & { url: string };
  /**
   * A view begins with an empty page of ours, about which nothing is reported ("nothing"). "nothingYet": the first real
   * page is being loaded.
   */
  shows: "nothing" | "nothingYet" | "page" | "failure";
  /** Resolves when our page knows which document is shown. Messages of that document wait for it. */
  arrival: Promise<void>;
  /** How often the person has clicked or typed in the page. */
  uses: number;
  /** The value of `uses` when the present document came. */
  usesBefore: number;
  /** The value of `uses` when the page was last told that it may close. */
  closedAt?: number;
  /** Whether the person has asked for a menu that has not been shown yet. */
  isMenuWanted?: boolean;
  /** The value of `uses` when the page last led to another program. */
  ledOutAt?: number;
  fillsScreen?: boolean;
  /** Whether another document was asked for and has not come yet. */
  isLeaving?: boolean;
  /** Whether the next page will be the answer to a form. */
  sendsForm?: boolean;
  /** Whether the current page is the answer to a form. */
  isAnswer?: boolean;
  /** The form of another page that was sent with the latest request. The browser does not know that it was one. */
  sentForm?: View["loads"];
  /** A form that its site gets at the address where it is now, to which the page is just being led. */
  movedForm?: View["loads"];
  /** Whether a reload must not send the form again whose answer is the current page. */
  holdsForm?: boolean;
  userAgent?: string;
}

export const views = new Map<WebViewId, View>();

const viewBy = (has: (view: View) => boolean) => [...views.values()].find(has);
export const viewOfTarget = (target: string | undefined) => viewBy(({ page }) => page?.target === target);
export const viewOfSession = (session: string | undefined) => viewBy(({ page }) => page?.session === session);

export const viewOfWindow = (window: XWindow) => viewBy(({ page }) => page?.window === window);

/** Whether the person has clicked or typed in the page that is shown. */
export const isUsed = ({ uses, usesBefore }: View) => uses > usesBefore;

export function retitled(view: View, title: string): void {
  if (view.shows !== "page" || view.state.title === title) return;
  view.state = { ...view.state, title };
  tell(view, "titleChanged", title);
}

/**
 * Reports that a page leads to another program. Without a further click or key it may do this only once, because the
 * person is asked each time. The sign-in page of an identity provider may always do it: this is how it returns to the
 * client.
 */
export function leadOut(
  view: View,
  address: string,
  from: { isPage: boolean; origin: string; isClicked: boolean },
): void {
  if (!from.isClicked && view.ledOutAt === view.uses && view.options.session !== "signIn") return;
  view.ledOutAt = view.uses;
  tell(view, "willNavigate", address, from.isPage, from.origin);
}

export function tell({ id, state }: View, ...event: AnyWebViewEvent): void {
  report("event", id, state, event);
}
