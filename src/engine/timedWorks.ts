import { removeOldDocuments } from "./calls/documents/keeping.ts";
import { checkCallMembers } from "./calls/upkeep.ts";
import { endSilentTyping } from "./conversation/typing.ts";
import { advanceMeetings } from "./meetings/running.ts";
import { writeFailuresSoon } from "./message/deliveryStates.ts";
import { lookForEmptyPlaces } from "./message/filePlaces.ts";
import { writeKeptReadings } from "./message/keptReadings.ts";
import { expectVisitors } from "./sites/signIns.ts";
import type { TimedWork } from "./timekeeping.ts";

/** Work that is done regularly, without a command. */
export const timedWorks: readonly TimedWork[] = [
  checkCallMembers,
  advanceMeetings,
  removeOldDocuments,
  writeFailuresSoon,
  writeKeptReadings,
  endSilentTyping,
  expectVisitors,
  lookForEmptyPlaces,
];
