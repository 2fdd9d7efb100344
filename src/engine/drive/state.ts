import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";
import type { Push } from "../events.ts";

export const isDriveSwitchedOn = (organisation: Reader): boolean => switchValue(organisation, "isOpenCabora") === true;

/** What pages have to be told: nothing when it is as they know it. */
export function driveNews({ session, organisation }: Context): Push[] {
  const isOpen = isDriveSwitchedOn(organisation);
  if (!session.userId || session.toldDriveState === isOpen) return [];
  session.toldDriveState = isOpen;
  return [{ eventName: "cabora/caboraStateChange", eventData: { data: { isOpen } } }];
}
