import { signInEvents, titleBarEvents } from "../bridge/windowEvent.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** Forwards messages between a page and the title bar around it, and from any page to the sign-in page. */
export function serveWindowEvents(table: RequestTable): void {
  table.relay(titleBarEvents, ({ window }) => window);
  table.relay(signInEvents, () => sharedObject.mainWindow);
}
