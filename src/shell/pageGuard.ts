/**
 * Keeps the browser's own keys and its zoom out of a page. Sent to the browser as text, like what follows: they use
 * nothing from outside themselves. `withAlt` depends on whether anybody goes back in the page.
 */
function keepKeys(withAlt: string[]) {
  const withControl = new Set([..."fghjklnoprstudwe0123456789-=+", "tab", "pageup", "pagedown", "f4", "f5"]);
  const withControlAndShift = new Set([..."abcdgijkmnoprtwq", "delete", "tab", "pageup", "pagedown", "f5"]);
  const alone = new Set(["f1", "f3", "f5", "f6", "f7", "f10", "f11", "f12"]);

  addEventListener(
    "keydown",
    (event) => {
      const key = event.key.toLowerCase();
      const control = event.ctrlKey || event.metaKey;
      const isOwn = control
        ? (event.shiftKey ? withControlAndShift : withControl).has(key)
        : event.altKey
          ? withAlt.includes(key)
          : alone.has(key);
      const opensTaskManager = event.shiftKey && key === "escape";
      // Some keyboards have keys of their own for it: "BrowserBack".
      if (isOwn || opensTaskManager || key.startsWith("browser")) event.preventDefault();
    },
    { capture: true },
  );
  addEventListener("wheel", (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false });
}

/** Runs in every page of ours as soon as it speaks with the host: closing asks the host first, and nothing leaves it. */
function guard() {
  // The pointer's side buttons go back and forward.
  for (const name of ["mousedown", "mouseup"] as const)
    addEventListener(name, (event) => event.button > 2 && event.preventDefault(), { capture: true });
  addEventListener("contextmenu", (event) => event.preventDefault());
  // The browser would open a file that is dropped beside a drop field, or as soon as the pointer has come to another part.
  // Words go into any field in which somebody can write.
  const takesWords = ({ target, dataTransfer }: DragEvent) =>
    (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
    target.selectionStart !== null &&
    !(target.readOnly || target.disabled || dataTransfer?.types.includes("Files"));
  for (const name of ["dragenter", "dragover", "drop"] as const)
    addEventListener(name, (event) => takesWords(event) || event.preventDefault());
  addEventListener("beforeunload", (event) => event.preventDefault());
}

const MENU_KEYS = ["home", "d", "e", "f"];

export const PAGE_GUARD = `(${keepKeys})(${JSON.stringify([...MENU_KEYS, "arrowleft", "arrowright"])}); (${guard})()`;
export const WITHOUT_BROWSER_KEYS = `(${keepKeys})(${JSON.stringify(MENU_KEYS)})`;
