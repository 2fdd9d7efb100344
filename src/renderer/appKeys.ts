import type { PassedKey, WindowKey } from "../bridge/hotKeys.ts";
import { request } from "../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow, ipcGetCurrentIsMainWin, ipcOn, ipcSend } from "../bridge/pageHelpers.ts";
import { toast } from "./lib/appHelper.ts";
import { stepBack } from "./lib/escapeKey.ts";
import { commandKey, isForInputMethod, released } from "./lib/keyboard.ts";
import { t } from "./lib/translator.ts";
import { useSetting } from "./store/modules/Setting.ts";

/** Where the application menu opens by key: at the left end of the title bar. */
const MENU_PLACE = { x: 8, y: 8 };
/** The client's own shortcuts. Browser shortcuts on the same keys are switched off before a page is loaded. */
const WINDOW_KEYS: Record<string, WindowKey> = {
  "Ctrl+w": "close",
  F5: "reload",
  "Ctrl+r": "reload",
  "Ctrl+Shift+t": "reopenTab",
  "Ctrl+,": "settings",
  "Ctrl+q": "quit",
  F6: "ringing",
};
const PASSED_KEYS: Record<PassedKey, KeyboardEventInit> = {
  nextTab: { key: "Tab", code: "Tab", ctrlKey: true },
  previousTab: { key: "Tab", code: "Tab", ctrlKey: true, shiftKey: true },
  newChat: { key: "n", code: "KeyN", ctrlKey: true },
  appMenu: { key: "F10", code: "F10" },
  textBox: { key: "F6", code: "F6" },
};
/** Open dialogs and popovers, which take Escape before the window does. Some pages never close by Escape. */
const TAKES_ESCAPE = ":modal, :popover-open:not([role=status], [data-steps-back]), select:open, [data-takes-escape]";

/** All keys are meant for another computer that the window controls, or for a setting that records them. */
const TAKES_KEYS = "[data-takes-keys]";

/** Shortcuts that work in every window. */
export function installAppKeys(): void {
  addEventListener(
    "keydown",
    async (event) => {
      if (document.querySelector(TAKES_KEYS)) return;
      if (event.code === "KeyD" && event.altKey && event.ctrlKey && event.shiftKey) {
        event.preventDefault();
        toggleDebugging();
      }
      if (event.repeat) return; // a key that is held would close one window after the other
      const isReleased = released(event);
      const windowKey = WINDOW_KEYS[acceleratorOf(event)];
      if (windowKey && (await isReleased)) ipcSend("windowKeyPressed", windowKey);
      if (event.key === "F10" && event.shiftKey) {
        // This browser knows only the menu key, which many keyboards lack.
        event.preventDefault();
        event.target?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
      } else if (event.key === "F10") ipcSend("popupAppMenu", { ...MENU_PLACE, isByKey: true });
    },
    { capture: true },
  );
  ipcOn("keyPassed", (key) => {
    const event = new KeyboardEvent("keydown", { ...PASSED_KEYS[key], bubbles: true, cancelable: true });
    document.body.dispatchEvent(event);
  });
  listenToEscape();
}

/**
 * Escape takes back one step at a time. A component that uses the key prevents its default; what is left closes the
 * window.
 */
function listenToEscape(): void {
  let isTaken = false;
  const look = (event: KeyboardEvent) => {
    isTaken = isForInputMethod(event) || document.querySelector(`${TAKES_ESCAPE}, ${TAKES_KEYS}`) !== null;
  };
  addEventListener("keydown", look, { capture: true }); // in the capture phase, before a dialog has closed by the key
  addEventListener("keydown", async (event) => {
    if (event.key !== "Escape" || event.repeat || event.defaultPrevented || isTaken || stepBack()) return;
    const isReleased = released(event);
    if (!(await ipcGetCurrentIsMainWin())) ipcCloseCurrentWindow();
    else if (await isReleased) ipcSend("mClose");
  });
}

function acceleratorOf(event: KeyboardEvent): string {
  const { ctrlKey, altKey, shiftKey, metaKey } = event;
  const key = commandKey(event);
  const held = [ctrlKey && "Ctrl", altKey && "Alt", shiftKey && "Shift", metaKey && "Meta"].filter(Boolean);
  return [...held, key.length === 1 ? key.toLowerCase() : key].join("+");
}

function toggleDebugging(): void {
  const setting = useSetting();
  toast(setting.debugMode ? t("debug模式关闭") : t("debug模式开启"));
  setting.SET_DEBUGMODE(!setting.debugMode);
  request("debug/OpenDebugMode", { open_debug: setting.debugMode });
}
