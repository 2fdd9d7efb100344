import type { Bounds } from "../../bridge/geometry.ts";
import type { BrowserChoice } from "../../bridge/hostRequests.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { MovedPage, NewWebWindow, VisitStorage, WebViewId } from "../../bridge/webView.ts";
import type { WindowParams } from "../../bridge/windowParams.ts";
import type { MovedWorkbench, PageHints, WorkbenchTag } from "../../bridge/workbench.ts";
import { BrowserFromType, opensAlone, TOO_MANY_BROWSER_WINDOWS } from "../../common/browserWindows.ts";
import { toParams } from "../../common/urlHelper.ts";
import type { WorkbenchType } from "../../common/workbench.ts";
import { ask, toast } from "./appHelper.ts";
import { Event } from "./event.ts";
import { checkOAuth, replaceAdminIpOrDomain } from "./links/addresses.ts";
import { pellix } from "./pellix.ts";
import { t } from "./translator.ts";
import { windowManager } from "./windowManager.ts";

/** A page that somebody wants to see inside the client: by its address, or as the tab that it has. */
export interface WantedPage
  extends Partial<PageHints>,
    Partial<Bounds>,
    Pick<WorkbenchTag, "description" | "senderUserId" | "conversationId" | "post" | "storage" | "page"> {
  url?: string;
  tag?: WorkbenchTag;
  /** The link is a web app's: a workbench that this window shows takes it. */
  checkBrowserRoute?: boolean;
  /** In a window of its own. */
  isAlone?: boolean;
}

/** As long as somebody who clicks in a hurry may mean the same page. */
const REPEATED_WITHIN_MS = 700;
const justAsked = new Set<string>();

let workbench: WorkbenchType | undefined;
let isWorkbenchShown = false;

/** What this window's own web pages open becomes a tab there. So do links that are clicked while it is in sight. */
export function setOwnWorkbench(type: WorkbenchType | undefined, isShown = type !== undefined): void {
  workbench = type;
  isWorkbenchShown = isShown;
}

/** Answers with the id of a new window; with nothing when the page has opened elsewhere. */
export async function openBrowser(page: WantedPage): Promise<WindowId | undefined> {
  const { url = "" } = page;
  if (isForPhones(url)) return tellForPhones();
  return leavesClient(url) ? checkOutLinkOauth(url) : openInside(page);
}

/** A page opens another one beside itself. */
export function openBeside({ url, post, written, wants }: NewWebWindow, from: BrowserFromType, storage?: VisitStorage) {
  const page = written === undefined ? undefined : writtenPage(written);
  return openBrowser({ url, post, storage, page, from, ...(opensAlone(url) && { ...wants, isAlone: true }) });
}

/** Nothing is known of it yet, and nobody else could open it by its address. */
const writtenPage = (view: WebViewId): MovedPage => ({
  view,
  header: {
    ...{ title: "", canGoBack: false, canGoForward: false, showLoading: false, forceHideMenu: false },
    ...{ showCopyItem: false, showShareItem: false, showBrowserItem: false, showcollectionItem: false },
  },
  hasStarted: false,
  firstAddress: "",
  rights: { visit: "", sites: [], agents: [], wishes: [], isMarkWanted: false },
});

async function openInside(page: WantedPage): Promise<WindowId | undefined> {
  if (isRepeated(page)) return undefined;
  const { x, y, width, height, checkBrowserRoute, isAlone } = page;
  const byRoute = checkBrowserRoute && isWorkbenchShown ? BrowserFromType.workbenchApp : BrowserFromType.default;
  const from = page.from ?? byRoute;
  const tag = tagFor(page, from);
  if (!isAlone && workbench && (from === BrowserFromType.webview || from === BrowserFromType.workbenchApp)) {
    Event.$emit("openTag", { workbench, tag });
    return undefined;
  }
  return openWindow({ browserWinData: { from, tag, isAlone }, x, y, width, height });
}

/** A whole workbench gets a window of its own. Nothing when it has one already, which comes to the front. */
export async function openWorkbench(workbenchData: MovedWorkbench): Promise<WindowId | undefined> {
  return openWindow({ browserWinData: { from: BrowserFromType.workbench, workbenchData } });
}

async function openWindow(wanted: WindowParams["browser"] & Partial<Bounds>): Promise<WindowId | undefined> {
  const id = await windowManager.showBrowserWin(wanted);
  if (id !== TOO_MANY_BROWSER_WINDOWS) return id;
  toast(t("最多只能打开3个独立窗口"));
  const { from, tag } = wanted.browserWinData;
  // Unseen, it may wait for somebody, and hold up the page that has written it.
  if (from === BrowserFromType.webview && tag?.page) ipcInvoke("web_view", tag.page.view, ["close"]).catch(() => {});
  return undefined;
}

function isRepeated(page: WantedPage): boolean {
  const key = JSON.stringify(page);
  if (justAsked.has(key)) return true;
  justAsked.add(key);
  setTimeout(() => justAsked.delete(key), REPEATED_WITHIN_MS);
  return false;
}

/** A link opens a tab of its own each time. One that has a tab already, or an application's, keeps its id. */
function tagFor({ url = "", tag, ...page }: WantedPage, from: BrowserFromType): WorkbenchTag {
  const { title = "", previewImageUrl = "", isFromOutConv = false, showFixedTitle = false } = page;
  const { description = "", senderUserId, conversationId, post, storage, page: shown } = page;
  const extraParam = { from, title, previewImageUrl, isFromOutConv, showFixedTitle };
  const made = tag ?? {
    tagId: url,
    homeUrl: url,
    ...{ title, name: title, description, previewImageUrl, senderUserId, conversationId, post, storage, page: shown },
    webFinishLoad: shown && !shown.header.showLoading,
  };
  const keepsId = from === BrowserFromType.workbenchTag || made.appId !== undefined;
  return { extraParam, ...made, tagId: keepsId ? made.tagId : `${made.tagId}_${Date.now()}` };
}

export const isForPhones = (url: string) => url.startsWith("zipapp:");

export async function tellForPhones(): Promise<undefined> {
  const message = t("请在移动端打开");
  await ask({ type: "info", title: t("提示"), message, buttons: [t("我知道了")], showClose: true, showMask: true });
}

/** An address may say that it belongs into the system's browser. */
export const leavesClient = (url: string) => toParams(url)?.target?.startsWith("out") ?? false;

/** Opens an address outside, unless it has to pass the organisation's sign-in first. */
export async function checkOutLinkOauth(url: string): Promise<undefined> {
  const address = await checkOAuth(url).catch(() => url); // the page itself will ask who is there
  if (address === url) await pellix.openExternal(url, browserNamedIn(url));
  else await openInside({ url: await replaceAdminIpOrDomain(address) });
}

function browserNamedIn(url: string): BrowserChoice | undefined {
  const named = toParams(url)?.default;
  return named === "chrome" || named === "ie" ? named : undefined;
}
