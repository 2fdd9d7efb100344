import type { DevTools } from "../devtools.ts";
import type { View } from "./views.ts";

/** The browser shows a page's message boxes over the page, and names its site. What nobody sees is answered here. */
export function followDialogs(devtools: DevTools, viewOf: (session: string | undefined) => View | undefined) {
  devtools.on("Page.javascriptDialogOpening", ({ type }, session) => {
    if (viewOf(session)) return;
    // The page has been closed, or is a window that nobody has seen yet.
    const accept = type === "beforeunload";
    devtools.send("Page.handleJavaScriptDialog", { accept }, session).catch(() => {}); // it has gone meanwhile
  });
}
