import type { WorkbenchTag } from "../bridge/workbench.ts";
import type { ShellWebViews, ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

/** Lets our pages open and control foreign pages inside them. */
export function serveWebViews(table: RequestTable, webViews: ShellWebViews): void {
  table.answer({
    open_web_view: ({ window }, options) => webViews.open(window, options),
    leave_web_view: ({ window }, view) => webViews.leave(window, view),
    take_web_view: ({ window }, view) => webViews.take(window, view),
    web_view: ({ window }, view, operation) => webViews.operate(window, view, operation),
  });
  webViews.onKey((window, key) => table.message({ window, kind: "own" }, "windowKeyPressed", [key]));
  table.listen({
    placeWebView: ({ window }, view, place) => webViews.place(window, view, place),
    leaveWebViews: ({ window }) => webViews.takeKeys(window),
  });
}

/**
 * Moves the pages of these tabs into the window that shows the tabs from now on. A page that cannot be moved is loaded
 * there again.
 */
export async function movePages(webViews: ShellWebViews, tags: readonly WorkbenchTag[], to: ShellWindow) {
  const moves = tags.map(({ page }) => page && webViews.move(page.view, to));
  await Promise.allSettled(moves);
}
