/*
 * Handles the messages that a page's scripts send over one channel of a web view. `hear` sorts
 * them by `cmdName`: it opens an edit menu, runs a function from a table that switches menu
 * entries in the shared `nav` state, or sends back a failure. The view is looked up anew for each
 * reply, so without a view the reply is dropped. `showOptionMenu` is also returned, so the client
 * can apply the same default as a page's call.
 */
import type { EditRole } from "../../../bridge/menu.ts";
import type { WebFrameMessage } from "../../../bridge/webView.ts";
import { showMenu } from "../../lib/contextMenu.ts";
import { t } from "../../lib/translator.ts";
import type { WebViewHandle, WebviewNav } from "./webPage.ts";

const CHANNEL = "workbenchEvent";

type Item = "showShareItem" | "showcollectionItem" | "showCopyItem" | "showBrowserItem";
const ITEMS: Record<string, Item> = {
  "menuItem:share:appMessage": "showShareItem",
  "menuItem:favorite": "showcollectionItem",
  "menuItem:copyUrl": "showCopyItem",
  "menuItem:openWithBrowser": "showBrowserItem",
};

/** What a page's scripts can have the client do. Strangers write them: whatever is not listed here fails. */
export function createScriptApi(view: () => WebViewHandle | null, nav: WebviewNav) {
  // Without `items` this covers the whole table. An empty list changes nothing, because a default
  // applies to undefined alone.
  function show(isShown: boolean, items: Item[] = Object.values(ITEMS)): void {
    for (const item of items) nav[item] = isShown;
  }

  /** Unless the page's address asks for a header without tools. */
  const showOptionMenu = () => show(!nav.forceHideMenu);
  // Unknown names are skipped: `["menuItem:copyUrl", "x"]` gives `["showCopyItem"]`. A missing
  // list gives an empty one, so such a call leaves the menu as it is.
  const named = (params: unknown) => {
    const names = fieldsOf(params).menuList;
    return Array.isArray(names) ? names.flatMap((name) => (Object.hasOwn(ITEMS, name) ? ITEMS[name]! : [])) : [];
  };

  /** None of these answers. */
  const apis: Record<string, (params: unknown) => void> = {
    hideOptionMenu: () => show(false),
    showOptionMenu,
    hideMenuItems: (params) => show(false, named(params)),
    showMenuItems: (params) => show(true, named(params)),
    hideAllNonBaseMenuItem: () => show(false),
    showAllNonBaseMenuItem: () => show(true),
  };

  function hear({ channel, args, frame }: WebFrameMessage): void {
    if (channel !== CHANNEL) return;
    const message = fieldsOf(args[0]);
    const { cmdName, jsApiName: name, params, invokeSeq, onSeq } = message;
    const failed = { errMsg: `${name}:fail` };
    if (cmdName === "contextmenu") showEditMenu(message.menuItems, (role) => view()?.edit(role));
    else if (cmdName === "on") view()?.send(frame, CHANNEL, { cmdName: "onEnd", onSeq, onResult: failed });
    else if (cmdName === "invoke" && typeof name === "string" && Object.hasOwn(apis, name)) apis[name]!(params);
    else if (cmdName === "invoke") {
      // The call's own number goes back with the failure, so that the page can tell which call it
      // belongs to.
      view()?.send(frame, CHANNEL, { cmdName: "invokeEnd", invokeSeq, invokeResult: failed });
    }
  }

  return { hear, showOptionMenu };
}

/** At the pointer. The page says what can be done with what stands there. */
function showEditMenu(items: unknown, edit: (role: EditRole) => void): void {
  if (!Array.isArray(items)) return;
  const labels = new Map<unknown, string>([
    ["cut", t("剪切")],
    ["copy", t("复制")],
    ["paste", t("粘贴")],
  ]);
  // An entry counts as enabled unless the page says `false`. Roles without a label are dropped,
  // which is what makes the cast to `EditRole` hold.
  const offered = items.map(fieldsOf).flatMap(({ role, enabled }) => {
    const label = labels.get(role);
    return label ? { label, enabled: enabled !== false, click: () => edit(role as EditRole) } : [];
  });
  if (offered.length > 0) showMenu(offered);
}

const fieldsOf = (value: unknown): Record<string, unknown> =>
  typeof value === "object" && value !== null ? { ...value } : {};
