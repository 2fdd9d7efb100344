import { readonly, ref } from "vue";
import type { CallbackName } from "../../bridge/callSpec.ts";
import type { MenuItem, MenuOptions } from "../../bridge/menu.ts";
import { ipcFunctionWarp, ipcInvoke, ipcOnce, ipcRemoveListener, ipcSend } from "../../bridge/pageHelpers.ts";
import { isHandlingKey, takeKeysForMenu } from "./keysForMenu.ts";
import { t } from "./translator.ts";
import { unlessPressed } from "./unlessPressed.ts";

export type Item = MenuItem<() => void>;

interface Options extends MenuOptions {
  closeCallback?: () => void;
}

const isOpen = ref(false);
/** Whether a menu of this window is open, which then has the focus. */
export const isMenuOpen = readonly(isOpen);

/**
 * Shows a menu. Its items may take a while: then it is given up if the person does something else meanwhile, or if there
 * are none. Answers whether it was shown.
 */
export async function showMenu(offered: Item[] | Promise<Item[] | undefined>, options: Options = {}): Promise<boolean> {
  const isByKey = isHandlingKey();
  const keys = isByKey ? takeKeysForMenu() : undefined;
  try {
    const items = offered instanceof Promise ? await unlessPressed(offered) : offered;
    if (items) return await open(items, { ...options, isByKey }, keys);
    options.closeCallback?.();
    return false;
  } finally {
    keys?.end();
  }
}

async function open(
  items: Item[],
  { closeCallback, ...options }: Options,
  keys: ReturnType<typeof takeKeysForMenu> | undefined,
): Promise<boolean> {
  if (!Array.isArray(items)) throw new Error("menuItem is not an array");
  const callbacks: CallbackName[] = [];
  isOpen.value = items.length > 0;
  const shown = ipcInvoke("show_menu", options, forHost(items, callbacks));
  keys?.sendTo((key) => ipcSend("menuTyped", key));
  const closed = () => {
    isOpen.value = false;
    for (const name of callbacks) ipcRemoveListener(name);
    closeCallback?.();
  };
  const isShown = await shown.catch((fault) => {
    isOpen.value = false;
    throw fault;
  });
  if (!isShown) {
    closed();
    return false;
  }
  isOpen.value = true;
  // Listens only now: the closing of an earlier menu is told before this answer.
  ipcOnce("menu-will-close", closed);
  return true;
}

/** Functions cannot be sent, so the host gets names for them. */
function forHost(items: Item[], callbacks: CallbackName[]): MenuItem[] {
  return items.map(({ click, submenu, ...item }) => {
    const callback = click && ipcFunctionWarp(click);
    if (callback) callbacks.push(callback.name);
    return { ...item, click: callback, submenu: submenu && forHost(submenu, callbacks) };
  });
}

/** Shows a menu for text fields and selected text, unless an element there shows its own. */
export function offerEditMenus(): void {
  document.addEventListener("contextmenu", (event) => {
    if (!event.defaultPrevented) showEditContextMenu(event);
  });
}

/** A menu with the editing commands that are possible there. */
function showEditContextMenu(event: MouseEvent): void {
  const { target, button } = event;
  const selection = getSelection();
  if (!selection || !(target instanceof Element)) return;
  const field = fieldAt(event);
  if (field) {
    // the browser does not copy passwords
    const enabled = selection.toString() !== "" && !field.matches("[type=password]");
    const items: Item[] = [
      { label: t("剪切"), role: "cut", enabled },
      { label: t("复制"), role: "copy", enabled },
      { label: t("粘贴"), role: "paste" },
    ];
    const { left, bottom } = field.getBoundingClientRect();
    const isByKey = button !== 2;
    showMenu(items, isByKey ? { x: Math.round(left), y: Math.round(bottom) } : {});
  } else if (selection.toString() !== "" && selection.containsNode(target, true)) {
    showMenu([{ label: t("复制"), role: "copy" }]);
  }
}

/** Read-only fields and check boxes do not count. */
function fieldAt({ target }: Pick<Event, "target">): Element | null {
  return target instanceof Element ? target.closest(":read-write") : null;
}
