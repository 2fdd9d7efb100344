/*
 * Lets a page change the header and watermark of its own view, close it, or open the window for
 * verifying a name. The handlers are built by changing, which turns frames away, and most just set
 * flags on the shared nav or isMarkWanted that the host passes in.
 */
import { windowManager } from "../../../lib/windowManager.ts";
import type { WebviewNav } from "../webPage.ts";
import { failed, type ScriptApi, type ScriptCall, type ScriptHost } from "./api.ts";

type Item = "showShareItem" | "showcollectionItem" | "showCopyItem" | "showBrowserItem";
const ITEMS: Record<string, Item> = {
  "menuItem:share:appMessage": "showShareItem",
  "menuItem:favorite": "showcollectionItem",
  "menuItem:copyUrl": "showCopyItem",
  "menuItem:openWithBrowser": "showBrowserItem",
};

/**
 * Without a list, all four items are set.
 */
function show(nav: WebviewNav, isShown: boolean, items: Item[] = Object.values(ITEMS)): void {
  for (const item of items) nav[item] = isShown;
}

/**
 * Unknown names are dropped, and anything but an array gives an empty list. Returning undefined
 * instead would make show change all items.
 */
const named = (names: unknown) =>
  Array.isArray(names) ? names.flatMap((name) => (Object.hasOwn(ITEMS, name) ? ITEMS[name]! : [])) : [];

/** Does nothing when the page's address asks for a header without tools. */
export const offerItems = (nav: WebviewNav) => show(nav, !nav.forceHideMenu);

/** Changes of the header get no answer. Only the page itself may make them, not its frames. */
const changing =
  (change: (host: ScriptHost, params: ScriptCall["params"]) => void): ScriptApi["run"] =>
  ({ params, isPage }, host) => {
    // Frames do get an answer, a failure, whereas a change that was made stays silent.
    if (!isPage) return failed();
    change(host, params);
    return undefined;
  };

export const hideItems = changing(({ nav }) => show(nav, false));
export const showItems = changing(({ nav }) => show(nav, true));
/**
 * Unlike showItems, this turns the items off while forceHideMenu is set.
 */
export const showOptionMenu = changing(({ nav }) => offerItems(nav));
export const hideMenuItems = changing(({ nav }, { menuList }) => show(nav, false, named(menuList)));
export const showMenuItems = changing(({ nav }, { menuList }) => show(nav, true, named(menuList)));
export const showWatermark = changing(({ isMarkWanted }) => {
  isMarkWanted.value = true;
});
export const hideWatermark = changing(({ isMarkWanted }) => {
  isMarkWanted.value = false;
});
export const closeWindow = changing(({ view, close }) => {
  view()?.closeDevTools();
  close();
});
export const openRealNameVerifyPage = changing(() => windowManager.showVerifyRealNameWin());
