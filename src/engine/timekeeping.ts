import type { Context } from "./context.ts";
import type { Reader } from "./data/database.ts";
import type { Change } from "./data/organisation.ts";

/**
 * Calls and meetings change by themselves when their time comes. All running clients of the organisation see to it, and
 * the first of them does it for all: whoever finds something due looks again inside the transaction.
 */
export type TimedWork = (context: Context, now: number) => void;

export const clockTable = `
  /** How far trials have moved the clock of calls and meetings, in ms. */
  CREATE TABLE moved_clock (ahead INTEGER NOT NULL) STRICT;
  INSERT INTO moved_clock VALUES (0);`;

const LOOK_EVERY_MS = 1000;

/** In ms, the same for all clients on this machine. */
export function timeOfRooms(organisation: Reader): number {
  return Date.now() + organisation.row<{ ahead: number }>`SELECT ahead FROM moved_clock`!.ahead;
}

/** For trials: nobody waits a minute. Everything that comes due happens at once, in every client. */
export function moveClock(change: Change, ms: number): void {
  change.run`UPDATE moved_clock SET ahead = ahead + ${ms}`;
  change.announce("clockMoved", {});
}

/** Answers what ends it. */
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
