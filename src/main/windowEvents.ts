import { signInEvents, titleBarEvents } from "../bridge/windowEvent.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** A page talks to the title bar around it by way of the host, and any page to the sign-in page. */
export function serveWindowEvents(table: RequestTable): void {
  table.relay(titleBarEvents, ({ window }) => window);
  table.relay(signInEvents, () => sharedObject.mainWindow);
}
