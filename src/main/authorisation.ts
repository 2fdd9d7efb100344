import type { ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/**
 * In the whole client only one authorisation dialog is open at a time. Pages ask the host for it, so that two that ask
 * at the same time do not both get it. It is free again when the page that had it closes.
 */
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
      end(); // ends the one of a person who has signed out meanwhile
      holder = window;
      window.once("closed", end);
      window.once("dom-ready", end); // the page was loaded again and shows no dialog any more
      sharedObject.permission.authing = 1;
      return true;
    },
    end_authorisation: ({ window }) => {
      if (window === holder) end();
    },
  });
}
