/*
 * Reads the organisation's drive switch and returns a push when it differs from what this session
 * was last told.
 */
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";
import type { Push } from "../events.ts";

export const isDriveSwitchedOn = (organisation: Reader): boolean => switchValue(organisation, "isOpenCabora") === true;

/** Pushes for what has changed since pages were last told. */
export function driveNews({ session, organisation }: Context): Push[] {
  const isOpen = isDriveSwitchedOn(organisation);
  if (!session.userId || session.toldDriveState === isOpen) return [];
  // Noted before the push is returned, so another call with an unchanged switch gives an empty
  // list.
  session.toldDriveState = isOpen;
  return [{ eventName: "cabora/caboraStateChange", eventData: { data: { isOpen } } }];
}
