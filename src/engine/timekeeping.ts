import type { Context } from "./context.ts";
import type { Reader } from "./data/database.ts";
import type { Change } from "./data/organisation.ts";

/**
 * Regular work on calls and meetings, such as ending a call that nobody answers. Every running client does it, and the
 * first one is enough: so each checks inside the transaction whether something is still due.
 */
export type TimedWork = (context: Context, now: number) => void;

export const clockTable = `
  /** How far trials have moved the clock of calls and meetings, in ms. */
  CREATE TABLE moved_clock (ahead INTEGER NOT NULL) STRICT;
  INSERT INTO moved_clock VALUES (0);`;

const LOOK_EVERY_MS = 1000;

/** Time for calls and meetings in ms. All clients on this machine have the same. */
export function timeOfRooms(organisation: Reader): number {
  return Date.now() + organisation.row<{ ahead: number }>`SELECT ahead FROM moved_clock`!.ahead;
}

/** For tests, which cannot wait for minutes: moves the clock and does at once what is due, in every client. */
export function moveClock(change: Change, ms: number): void {
  change.run`UPDATE moved_clock SET ahead = ahead + ${ms}`;
  change.announce("clockMoved", {});
}

/** Does the work at regular intervals. Returns a function that stops it. */
export function keepTime(context: Context, works: readonly TimedWork[]): () => void {
  const look = () => doDueWork(context, works);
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
