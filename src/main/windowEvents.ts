import { signInEvents, titleBarEvents } from "../bridge/windowEvent.ts";
import type { Sender } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** A page talks to the title bar around it by way of the host, and any page to the sign-in page. */
export function serveWindowEvents(table: RequestTable): void {
  for (const name of titleBarEvents) {
    table.listen({ [name]: ({ window }: Sender, ...args: unknown[]) => window.send(name, ...args) });
  }
  for (const name of signInEvents) {
    table.listen({ [name]: (_: Sender, ...args: unknown[]) => sharedObject.mainWindow?.send(name, ...args) });
  }
}
