import type { ShellWebViews } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

/** Foreign pages, as our pages show and drive them. */
export function serveWebViews(table: RequestTable, webViews: ShellWebViews): void {
  table.answer({
    open_web_view: ({ window }, options) => webViews.open(window, options),
    web_view: ({ window }, view, operation) => webViews.operate(window, view, operation),
  });
  webViews.onKey((window, key) => table.message({ window, kind: "own" }, "windowKeyPressed", [key]));
  table.listen({
    placeWebView: ({ window }, view, place) => webViews.place(window, view, place),
    leaveWebViews: ({ window }) => webViews.takeKeys(window),
  });
}
