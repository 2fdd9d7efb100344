import type { UserId } from "../../bridge/ids.ts";
import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import type { Context } from "../context.ts";
import type { Organisation } from "../data/organisation.ts";
import { endVainRings, leave } from "./rooms.ts";

const BEAT_MS = 1000;
/** A client that was killed cannot say so. */
const SILENT_AFTER_MS = 7000;

interface Place {
  room: string;
  person: UserId;
  status: number;
  beats: number;
}

/**
 * Renews the places of this client's person, and drops whoever has fallen silent, in every room: nobody else may be
 * left there to do it. What counts is how long this client has seen no beat, so clocks that are set mean nothing.
 */
export function watchRooms({ organisation, session, log }: Pick<Context, "organisation" | "session" | "log">) {
  let heard = new Map<string, { beats: number; since: number }>();

  function look(): void {
    const places = organisation.rows<Place>`
      SELECT room, person, status, beats FROM call_members
      WHERE status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})`;
    const now = performance.now();
    const silent: Place[] = [];
    heard = new Map(
      places.map((place) => {
        const key = `${place.room} ${place.person}`;
        const before = heard.get(key);
        const last = before?.beats === place.beats ? before : { beats: place.beats, since: now };
        if (now - last.since > SILENT_AFTER_MS) silent.push(place);
        return [key, last];
      }),
    );
    if (places.length > 0) renew(organisation, session.userId, silent);
  }

  const clock = setInterval(() => {
    try {
      look();
    } catch (error) {
      // While the organisation is out of reach nobody's beats arrive.
      heard.clear();
      log.note(3, `[calls] ${error}`);
    }
  }, BEAT_MS);
  return () => clearInterval(clock);
}

function renew(organisation: Organisation, me: UserId | undefined, silent: readonly Place[]): void {
  organisation.commit((change) => {
    if (me) {
      change.run`
        UPDATE call_members SET beats = beats + 1
        WHERE person = ${me} AND status IN (${Status.kWaitStatus}, ${Status.kEnterStatus})`;
    }
    for (const { room, person, status } of silent) {
      if (person === me) continue;
      leave(change, room, person, status === Status.kEnterStatus ? ExitReason.kQUIT_HANGSUP : ExitReason.kLogout);
    }
    endVainRings(change);
  });
}
