import type { ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** One authorisation runs in the whole client. Pages that ask at once must not both get it, and none keeps it when it goes. */
export function serveAuthorisations(table: RequestTable): void {
  let holder: ShellWindow | undefined;

  function end(): void {
    holder?.off("closed", end);
    holder?.off("dom-ready", end);
    holder = undefined;
    if (sharedObject.permission.authing === 1) sharedObject.permission.authing = 0;
  }

  table.answer({
    begin_authorisation: ({ window }, isInvited) => {
      const { authing } = sharedObject.permission;
      if (authing === 1 || (authing === 2 && !isInvited)) return false;
      end(); // of whoever has signed out meanwhile
      holder = window;
      window.once("closed", end);
      window.once("dom-ready", end); // loaded anew, without the dialog
      sharedObject.permission.authing = 1;
      return true;
    },
    end_authorisation: ({ window }) => {
      if (window === holder) end();
    },
  });
}
