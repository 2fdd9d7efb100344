import type { DevTools } from "../devtools.ts";
import type { View } from "./views.ts";

/**
 * The browser shows message boxes of a page itself, with the name of the site. Boxes of pages that nobody can see are
 * answered here.
 */
export function followDialogs(devtools: DevTools, viewOf: (session: string | undefined) => View | undefined) {
  devtools.on("Page.javascriptDialogOpening", ({ type }, session) => {
    if (viewOf(session)) return;
    // The page was closed, or its window has not been shown yet.
    const accept = type === "beforeunload";
    devtools.send("Page.handleJavaScriptDialog", { accept }, session).catch(() => {}); // the page has gone meanwhile
  });
}
