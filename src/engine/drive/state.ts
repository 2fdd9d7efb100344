import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";
import type { Push } from "../events.ts";

export const isDriveSwitchedOn = (organisation: Reader): boolean => switchValue(organisation, "isOpenCabora") === true;

/** Whether the drive's program is there, and the organisation wants it to be used. */
export const isDriveOpen = ({ organisation, hasDriveProgram }: Pick<Context, "organisation" | "hasDriveProgram">) =>
  hasDriveProgram && isDriveSwitchedOn(organisation);

/** What pages have to be told: nothing when it is as they know it. */
export function driveNews(context: Context): Push[] {
  const { session } = context;
  const isOpen = isDriveOpen(context);
  if (!session.userId || session.toldDriveState === isOpen) return [];
  session.toldDriveState = isOpen;
  return [{ eventName: "cabora/caboraStateChange", eventData: { data: { isOpen } } }];
}
