import type { Bounds } from "../../bridge/geometry.ts";
import type { BrowserChoice } from "../../bridge/hostRequests.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { MovedPage, NewWebWindow, VisitStorage, WebViewId } from "../../bridge/webView.ts";
import type { WindowParams } from "../../bridge/windowParams.ts";
import type { MovedWorkbench, PageHints, WorkbenchTag } from "../../bridge/workbench.ts";
import {
  BrowserFromType,
  MOST_BROWSER_WINDOWS,
  opensAlone,
  TOO_MANY_BROWSER_WINDOWS,
} from "../../common/browserWindows.ts";
import { toParams } from "../../common/urlHelper.ts";
import type { WorkbenchType } from "../../common/workbench.ts";
import { ask, toast } from "./appHelper.ts";
import { Event } from "./event.ts";
import { checkOAuth, replaceAdminIpOrDomain } from "./links/addresses.ts";
import { pellix } from "./pellix.ts";
import { t } from "./translator.ts";
import { windowManager } from "./windowManager.ts";

/** A page to be opened inside the client, by its address or by its tab. */
export interface WantedPage
  extends Partial<PageHints>,
    Partial<Bounds>,
    Pick<WorkbenchTag, "description" | "senderUserId" | "conversationId" | "post" | "storage" | "page" | "windowName"> {
  url?: string;
  tag?: WorkbenchTag;
  /** The link comes from a web application: if this window shows a workbench, the page opens there. */
  checkBrowserRoute?: boolean;
  /** The page gets a window for itself. */
  isAlone?: boolean;
}

/** A second click within this time is taken for a double click. */
const REPEATED_WITHIN_MS = 700;
const justAsked = new Set<string>();

let workbench: WorkbenchType | undefined;
let isWorkbenchShown = false;

/**
 * Sets the workbench of this window. Pages that its web pages open, and links clicked while it is in sight, become tabs
 * there.
 */
export function setOwnWorkbench(type: WorkbenchType | undefined, isShown = type !== undefined): void {
  workbench = type;
  isWorkbenchShown = isShown;
}

/** Answers the id of a new window; nothing when the page was opened in an existing one. */
export async function openBrowser(page: WantedPage): Promise<WindowId | undefined> {
  const { url = "" } = page;
  if (isForPhones(url)) return tellForPhones();
  return leavesClient(url) ? checkOutLinkOauth(url) : openInside(page);
}

/** Opens a page for another page, in a tab beside it. */
export function openBeside(
  { url, post, written, opener, wants }: NewWebWindow,
  from: BrowserFromType,
  storage?: VisitStorage,
) {
  const page = written === undefined ? undefined : writtenPage(written);
  const windowName = wants?.title && `${URL.parse(opener)?.origin} ${wants.title}`;
  const alone = opensAlone(url) && { ...wants, isAlone: true };
  return openBrowser({ url, post, storage, page, from, windowName, ...alone });
}

/** A page that was written by another page has no address, so the view itself is moved. */
const writtenPage = (view: WebViewId): MovedPage => ({
  view,
  header: {
    title: "",
    canGoBack: false,
    canGoForward: false,
    showLoading: false,
    forceHideMenu: false,
    showCopyItem: false,
    showShareItem: false,
    showBrowserItem: false,
    showcollectionItem: false,
  },
  hasStarted: false,
  askedAddress: "",
  firstAddress: "",
  rights: { visit: "", sites: [], agents: [], subscriptions: [], isMarkWanted: false },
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

/**
 * Moves a workbench into a window of its own. Answers nothing when it has one already, which is brought to the front.
 */
export async function openWorkbench(workbenchData: MovedWorkbench): Promise<WindowId | undefined> {
  return openWindow({ browserWinData: { from: BrowserFromType.workbench, workbenchData } });
}

async function openWindow(wanted: WindowParams["browser"] & Partial<Bounds>): Promise<WindowId | undefined> {
  const id = await windowManager.showBrowserWin(wanted);
  if (id !== TOO_MANY_BROWSER_WINDOWS) return id;
  toast(t("最多只能打开{a}个独立窗口", { a: MOST_BROWSER_WINDOWS }));
  const { from, tag } = wanted.browserWinData;
  if (from === BrowserFromType.webview && tag) closeWritten(tag);
  return undefined;
}

/**
 * Closes a page that another page has written, because there is no room for it. In a hidden view it could wait for an
 * answer of the person, and block the page that has written it.
 */
export function closeWritten({ page }: WorkbenchTag): void {
  if (page) ipcInvoke("web_view", page.view, ["close"]).catch(() => {}); // it has closed itself
}

function isRepeated(page: WantedPage): boolean {
  const key = JSON.stringify(page);
  if (justAsked.has(key)) return true;
  justAsked.add(key);
  setTimeout(() => justAsked.delete(key), REPEATED_WITHIN_MS);
  return false;
}

/** A link gets a new tab each time. A page that has a tab, or belongs to an application, keeps its id. */
function tagFor({ url = "", tag, ...page }: WantedPage, from: BrowserFromType): WorkbenchTag {
  const { title = "", previewImageUrl = "", isFromOutConv = false, showFixedTitle = false } = page;
  const { description = "", senderUserId, conversationId, post, storage, page: shown, windowName } = page;
  const extraParam = { from, title, previewImageUrl, isFromOutConv, showFixedTitle };
  const made = tag ?? {
    tagId: url,
    homeUrl: url,
    title,
    name: title,
    description,
    previewImageUrl,
    senderUserId,
    conversationId,
    post,
    storage,
    page: shown,
    webFinishLoad: shown && !shown.header.showLoading,
    windowName,
  };
  const keepsId = from === BrowserFromType.workbenchTag || made.appId !== undefined;
  return { extraParam, ...made, tagId: keepsId ? made.tagId : `${made.tagId}_${Date.now()}` };
}

export const isForPhones = (url: string) => url.startsWith("zipapp:");

export async function tellForPhones(): Promise<undefined> {
  const message = t("请在移动端打开");
  await ask({ type: "info", title: t("提示"), message, buttons: [t("我知道了")], showClose: true, showMask: true });
}

/** Whether the address itself says that it opens in the system's browser. */
export const leavesClient = (url: string) => toParams(url)?.target?.startsWith("out") ?? false;

/** Opens an address in the system's browser, unless it needs the organisation's sign-in first. */
export async function checkOutLinkOauth(url: string): Promise<undefined> {
  // without an answer the page is opened as it is, and asks for the sign-in itself
  const address = await checkOAuth(url).catch(() => url);
  if (address === url) await pellix.openExternal(url, browserNamedIn(url));
  else await openInside({ url: await replaceAdminIpOrDomain(address) });
}

function browserNamedIn(url: string): BrowserChoice | undefined {
  const named = toParams(url)?.default;
  return named === "chrome" || named === "ie" ? named : undefined;
}
