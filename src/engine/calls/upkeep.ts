import type { UserId } from "../../bridge/ids.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import type { Context } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import type { TimedWork } from "../timekeeping.ts";
import { leaveRooms } from "./leaving.ts";
import { endUnansweredCalls } from "./ringing.ts";
import { removeSilent } from "./rooms.ts";

/** A client that was killed cannot leave its room by itself. */
const SILENT_AFTER_MS = 7000;

interface Place {
  room: string;
  person: UserId;
  beats: number;
}

/** The last `beats` of each member, and since when this client has seen that value. The key is room and person. */
let heard = new Map<string, { beats: number; since: number }>();

/**
 * Confirms that this person is still in their rooms, and removes members whose clients have stopped doing so. Every
 * client does this for all rooms, because nobody else may be left in one. Time is measured since this client saw the
 * last change, so different clocks do no harm.
 */
export const checkCallMembers: TimedWork = (context) => {
  try {
    leaveRooms(context);
    checkPlaces(context);
  } catch (error) {
    heard.clear(); // nobody can write `beats` now: silence says nothing
    throw error;
  }
};

function checkPlaces({ organisation, me }: Context): void {
  const places = organisation.rows<Place>`
    SELECT room, person, beats FROM call_members
    WHERE status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})`;
  const silent = silentAmong(places).filter(({ person }) => person !== me);
  if (places.length === 0) return;
  organisation.commit((change) => {
    confirmPresence(change, me);
    for (const { room, person } of silent) removeSilent(change, room, person);
    endUnansweredCalls(change);
  });
}

function confirmPresence(change: Change, person: UserId): void {
  change.run`
    UPDATE call_members SET beats = beats + 1
    WHERE person = ${person} AND status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})`;
}

function silentAmong(places: readonly Place[]): Place[] {
  const now = performance.now();
  const before = heard;
  heard = new Map();
  return places.filter(({ room, person, beats }) => {
    const key = `${room} ${person}`;
    const known = before.get(key);
    const last = known?.beats === beats ? known : { beats, since: now };
    heard.set(key, last);
    return now - last.since > SILENT_AFTER_MS;
  });
}
