import { uptime } from "node:os";
import type { Context } from "./context.ts";
import type { Reader } from "./data/database.ts";
import type { Change } from "./data/organisation.ts";

/**
 * Work that is due at a certain time, such as ending a call that nobody answers. Every running client does it, and the
 * first one is enough: so each checks inside the transaction whether something is still due.
 */
export type TimedWork = (context: Context, now: number) => void;

export const clockTable = `
  /** How far trials have moved the clock of calls and meetings, in ms. */
  CREATE TABLE moved_clock (ahead INTEGER NOT NULL) STRICT;
  INSERT INTO moved_clock VALUES (0);`;

const LOOK_EVERY_MS = 1000;

/** Until the network has corrected a clock that is wrong after the machine's start. */
const IN_DOUBT_FOR_MS = 30_000;
const UNNOTICED_MS = 1000;

/**
 * A jump of the clock is no time that has passed. So the clock is compared with the time since the machine's start,
 * which goes on while the machine sleeps. After a jump the former time is continued, until the clock has gone steadily
 * for a while.
 */
export function createSteadyClock(wallClock = () => Date.now(), sinceStart = () => uptime() * 1000) {
  /** When the machine was started, by its clock: as last seen, and as trusted. It changes only when the clock is set. */
  let seen = Number.NaN;
  let trusted = Number.NaN;
  let steadySince = 0;

  function look(): number {
    const passed = sinceStart();
    const found = wallClock() - passed;
    if (!(Math.abs(found - seen) <= UNNOTICED_MS)) steadySince = passed;
    seen = found;
    const isBack = Math.abs(found - trusted) <= UNNOTICED_MS;
    if (isBack || passed - steadySince >= IN_DOUBT_FOR_MS) trusted = found;
    return passed;
  }

  /** The time in ms. */
  const now = () => Math.round(look() + (Number.isNaN(trusted) ? seen : trusted));

  return {
    now,
    seconds: () => Math.floor(now() / 1000),
    /**
     * Undefined while the clock is in doubt. What cannot be taken back, such as calling off a meeting, has to wait then.
     * The value itself changes with each jump.
     */
    steadySince() {
      look();
      return trusted === seen ? steadySince : undefined;
    },
    /** For tests, which cannot wait: takes the clock as it is. */
    trust() {
      steadySince = look();
      trusted = seen;
    },
  };
}

/** Whatever depends on the time of day asks this one, never the machine's clock itself. */
export const steadyClock = createSteadyClock();

/** Time for calls and meetings in ms. All clients on this machine have the same. */
export function timeOfRooms(organisation: Reader): number {
  return steadyClock.now() + organisation.row<{ ahead: number }>`SELECT ahead FROM moved_clock`!.ahead;
}

/** For tests, which cannot wait for minutes: moves the clock and does at once what is due, in every client. */
export function moveClock(change: Change, ms: number): void {
  change.run`UPDATE moved_clock SET ahead = ahead + ${ms}`;
  change.announce("clockMoved", {});
}

/** Does the work at regular intervals. Returns a function that stops it. */
export function keepTime(context: Context, works: readonly TimedWork[]): () => void {
  const look = () => {
    steadyClock.now(); // it has to see each jump, also while nobody is signed in
    doDueWork(context, works);
  };
  const clock = setInterval(look, LOOK_EVERY_MS);
  return () => clearInterval(clock);
}

export function doDueWork(context: Context, works: readonly TimedWork[]): void {
  if (!context.session.userId) return;
  const now = timeOfRooms(context.organisation);
  for (const work of works) {
    try {
      work(context, now);
    } catch (error) {
      context.log.note(3, `[engine] what is due has to wait: ${error}`);
    }
  }
}
