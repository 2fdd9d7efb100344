import { readonly, ref } from "vue";
import type { CallbackName } from "../../bridge/callSpec.ts";
import type { MenuItem, MenuOptions } from "../../bridge/menu.ts";
import { ipcFunctionWarp, ipcInvoke, ipcOnce, ipcRemoveListener } from "../../bridge/pageHelpers.ts";
import { t } from "./translator.ts";

type Item = MenuItem<() => void>;

interface Options extends MenuOptions {
  closeCallback?: () => void;
}

const isOpen = ref(false);
/** A menu of this window has the focus, and mostly the pointer. */
export const isMenuOpen = readonly(isOpen);

/** Shows a menu of the desktop. Its key closes it before the person does. */
export async function showMenu(items: Item[], { closeCallback, ...options }: Options = {}): Promise<string> {
  if (!Array.isArray(items)) throw new Error("menuItem is not an array");
  const callbacks: CallbackName[] = [];
  isOpen.value = items.length > 0;
  const key = await ipcInvoke("show_menu", options, forHost(items, callbacks)).catch((fault) => {
    isOpen.value = false;
    throw fault;
  });
  // Heard from now on: the notice of a menu that this one has replaced came before the answer.
  if (items.length > 0) {
    isOpen.value = true;
    ipcOnce("menu-will-close", () => {
      isOpen.value = false;
      for (const name of callbacks) ipcRemoveListener(name);
      closeCallback?.();
    });
  }
  return key;
}

/** Functions stay here; the host gets names to call them by. */
function forHost(items: Item[], callbacks: CallbackName[]): MenuItem[] {
  return items.map(({ click, submenu, ...item }) => {
    const callback = click && ipcFunctionWarp(click);
    if (callback) callbacks.push(callback.name);
    return { ...item, click: callback, submenu: submenu && forHost(submenu, callbacks) };
  });
}

/** Text fields and selected texts have a menu, unless something in them has one of its own. */
export function offerEditMenus(): void {
  document.addEventListener("contextmenu", (event) => {
    if (!event.defaultPrevented) showEditContextMenu(event);
  });
}

/** What can be done with the text there. */
function showEditContextMenu(event: MouseEvent): void {
  const { target, button } = event;
  const selection = getSelection();
  if (!selection || !(target instanceof Element)) return;
  const field = fieldAt(event);
  if (field) {
    const enabled = selection.toString() !== "" && !field.matches("[type=password]"); // the browser hands out none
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

/** Locked fields are none, and neither are boxes to tick. */
function fieldAt({ target }: Pick<Event, "target">): Element | null {
  return target instanceof Element ? target.closest(":read-write") : null;
}
