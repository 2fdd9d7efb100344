import type { UserId } from "../../bridge/ids.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import type { Context } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import type { TimedWork } from "../timekeeping.ts";
import { leaveRooms } from "./leaving.ts";
import { endVainRings } from "./ringing.ts";
import { drop } from "./rooms.ts";

/** A client that was killed cannot say so. */
const SILENT_AFTER_MS = 7000;

interface Place {
  room: string;
  person: UserId;
  beats: number;
}

/** By room and person, the last beat and when this client has seen it. */
let heard = new Map<string, { beats: number; since: number }>();

/**
 * Renews the places of this client's person, and drops whoever has fallen silent, in every room: nobody else may be
 * left there to do it. What counts is how long this client has seen no beat, so a clock that is set means nothing.
 */
export const keepRooms: TimedWork = (context) => {
  try {
    leaveRooms(context);
    keepPlaces(context);
  } catch (error) {
    heard.clear(); // while the organisation is out of reach nobody's beats arrive
    throw error;
  }
};

function keepPlaces({ organisation, me }: Context): void {
  const places = organisation.rows<Place>`
    SELECT room, person, beats FROM call_members
    WHERE status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})`;
  const silent = silentAmong(places).filter(({ person }) => person !== me);
  if (places.length === 0) return;
  organisation.commit((change) => {
    beat(change, me);
    for (const { room, person } of silent) drop(change, room, person);
    endVainRings(change);
  });
}

function beat(change: Change, person: UserId): void {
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
