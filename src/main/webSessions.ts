import type { Shell } from "../shell/types.ts";
import { runCallSpec } from "./callSpec.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** What web apps leave in the browser, and its end together with the session of the person who used them. */
export function serveWebSessions(table: RequestTable, shell: Pick<Shell, "clearWebData">): void {
  const manager = { clearDefaultStorageData: () => shell.clearWebData() };

  table.answer({
    invoke_session_manager: (_, spec) => runCallSpec(manager, spec),
    logoutUser: () => {
      sharedObject.sessionStorage = {};
      shell.clearWebData();
      return true;
    },
  });
}
