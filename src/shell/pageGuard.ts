/**
 * Turns off the browser's own keyboard shortcuts and its zoom in a page. This function and the next one are sent to the
 * browser as text, so they can use nothing from outside themselves. `withAlt` lists the keys that are turned off
 * together with Alt: in our own pages they include those that go back and forward. `turnOff` gets each event that the
 * browser would act on, and the name of a key.
 */
function watchBrowserKeys(withAlt: string[], turnOff: (event: KeyboardEvent | WheelEvent, key?: string) => void) {
  const withControl = new Set([..."fghjklnoprstudwe0123456789-+", "tab", "pageup", "pagedown", "f4", "f5"]);
  const withControlAndShift = new Set([..."abcdgijkmnoprtwq0-+", "delete", "tab", "pageup", "pagedown", "f5"]);
  const alone = new Set(["f1", "f3", "f5", "f6", "f7", "f10", "f11", "f12"]);
  const signs: Record<number, string> = { 107: "+", 109: "-", 187: "+", 189: "-" };

  /**
   * The browser goes by the code of a key, which is the same for "+" and "=", and on keyboards without Latin letters.
   */
  function nameOf({ key, keyCode }: KeyboardEvent): string {
    const usual = String.fromCharCode(keyCode);
    return signs[keyCode] ?? (/^[A-Z\d]$/.test(usual) ? usual : key).toLowerCase();
  }

  addEventListener(
    "keydown",
    (event) => {
      const key = nameOf(event);
      const control = event.ctrlKey || event.metaKey;
      const isOwn = control
        ? (event.shiftKey ? withControlAndShift : withControl).has(key)
        : event.altKey
          ? withAlt.includes(key)
          : alone.has(key);
      const opensTaskManager = event.shiftKey && key === "escape";
      // Some keyboards have special keys for the browser, such as "BrowserBack".
      if (isOwn || opensTaskManager || key.startsWith("browser")) turnOff(event, key);
    },
    { capture: true },
  );
  addEventListener("wheel", (event) => event.ctrlKey && turnOff(event), { capture: true, passive: false });
}

/**
 * Runs in each of our pages as soon as it is connected to the host. Closing the window asks the host first, and nothing
 * can lead away from the page.
 */
function guard() {
  // The side buttons of the pointer would go back and forward.
  for (const name of ["mousedown", "mouseup"] as const)
    addEventListener(name, (event) => event.button > 2 && event.preventDefault(), { capture: true });
  addEventListener("contextmenu", (event) => event.preventDefault());
  // The browser would open a dropped file in place of the page. Texts can be dropped into any field that can be edited.
  const takesWords = ({ target, dataTransfer }: DragEvent) =>
    (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
    target.selectionStart !== null &&
    !(target.readOnly || target.disabled || dataTransfer?.types.includes("Files"));
  for (const name of ["dragenter", "dragover", "drop"] as const)
    addEventListener(name, (event) => takesWords(event) || event.preventDefault());
  addEventListener("beforeunload", (event) => "mayLeave" in globalThis || event.preventDefault());
}

/**
 * Lets go of a page that the host loads again. The browser lays a veil over a page that asks before it is left, and over
 * one in a hidden window that would sometimes stay.
 */
export const LET_LEAVE = "globalThis.mayLeave = true";

const MENU_KEYS = ["home", "d", "e", "f"];

/** A script that turns off the browser's keys. `turnOff` is the text of a function. */
const withoutBrowserKeys = (withAlt: string[], turnOff: string) =>
  `(${watchBrowserKeys})(${JSON.stringify(withAlt)}, ${turnOff})`;
const AT_ONCE = "(event) => event.preventDefault()";

export const PAGE_GUARD = `${withoutBrowserKeys([...MENU_KEYS, "arrowleft", "arrowright"], AT_ONCE)}; (${guard})()`;
/** For foreign pages. */
export const browserKeysOffBy = (turnOff: string): string => withoutBrowserKeys(MENU_KEYS, turnOff);
