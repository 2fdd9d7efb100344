import type { MessageId } from "../../bridge/ids.ts";
import type { Reader } from "../data/database.ts";
import { steadyClock } from "../timekeeping.ts";

/** Distance between two ids. Pages give the files in a forwarded record the ids that follow its own. */
const GAP = 10_000n;
const MS = 100n * GAP;

/** A new id. Ids increase with time, whichever client makes them. */
export function nextId(organisation: Reader): MessageId {
  const newest = organisation.row<{ id: string }>`SELECT max(id) AS id FROM messages`?.id ?? "0";
  const now = BigInt(steadyClock.now()) * MS;
  const next = BigInt(newest) + GAP;
  return String(now > next ? now : next) as MessageId;
}

/** An id for a message of the past. `count` distinguishes those of the same second. */
export function idAt(seconds: number, count: number): MessageId {
  return String(
    (BigInt(seconds) * 1000n + BigInt(count % 1000)) * MS + BigInt(Math.floor(count / 1000) % 100) * GAP,
  ) as MessageId;
}

/** The second in which a message with this id was written. */
export function secondOf(id: string): number {
  return Number(BigInt(id) / MS / 1000n);
}
