/**
 * Runs in every page as soon as it speaks with the host: the browser's own keys, menu and zoom stay out of our windows, and
 * closing asks the host first. The text is sent to the browser, so the function uses nothing from outside itself.
 */
function guard() {
  const withControl = new Set([..."fghjklnoprstudwe0123456789-=+", "tab", "pageup", "pagedown", "f4", "f5"]);
  const withControlAndShift = new Set([..."abcdgijkmnoprtwq", "delete", "tab", "pageup", "pagedown", "f5"]);
  const withAlt = new Set(["arrowleft", "arrowright", "home", "d", "e", "f"]);
  const alone = new Set(["f1", "f3", "f5", "f6", "f7", "f10", "f11", "f12"]);

  addEventListener(
    "keydown",
    (event) => {
      const key = event.key.toLowerCase();
      const control = event.ctrlKey || event.metaKey;
      const keys = control ? (event.shiftKey ? withControlAndShift : withControl) : event.altKey ? withAlt : alone;
      const opensTaskManager = event.shiftKey && key === "escape";
      // Some keyboards have keys of their own for it: "BrowserBack".
      if (keys.has(key) || opensTaskManager || key.startsWith("browser")) event.preventDefault();
    },
    { capture: true },
  );
  // The pointer's side buttons go back and forward.
  for (const name of ["mousedown", "mouseup"] as const)
    addEventListener(name, (event) => event.button > 2 && event.preventDefault(), { capture: true });
  addEventListener("wheel", (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false });
  addEventListener("contextmenu", (event) => event.preventDefault());
  // A file dropped beside a drop field would replace the page.
  addEventListener("dragover", (event) => event.preventDefault());
  addEventListener("drop", (event) => event.preventDefault());
  addEventListener("beforeunload", (event) => event.preventDefault());
}

export const PAGE_GUARD = `(${guard})()`;
