import type { UserId } from "../../bridge/ids.ts";
import { troubleOf } from "../../common/trouble.ts";
import { Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { noteReading, type Reading } from "./readings.ts";

/*
 * People go on reading while the organisation's file cannot be written, and cannot repeat it when the connection is back.
 * So the client's own store keeps what they have read until then, over restarts.
 */

interface KeptReading {
  person: UserId;
  /** A `Reading` as JSON. */
  reading: string;
}

/** What the client's own store does not take either, because the disk is full. */
let unstored: KeptReading[] = [];

/** Notes what this person has read, now or once that is possible. It only fails if a crash could still undo it. */
export function keepReading(context: Context, reading: Reading): void {
  const { organisation, installation, me } = context;
  try {
    organisation.commit((change) => noteReading(change, me, reading));
  } catch (error) {
    if (!canBeDoneLater(error)) throw error;
    const text = JSON.stringify(reading);
    try {
      installation.run`INSERT OR IGNORE INTO kept_readings VALUES (${idOf(organisation)}, ${me}, ${text})`;
    } catch {
      unstored.push({ person: me, reading: text });
      throw error;
    }
  }
}

/** Whoever is signed in now: others may have read something here before. */
export function writeKeptReadings({ organisation, installation, log }: Context): void {
  const id = idOf(organisation);
  const stored = installation.rows<KeptReading>`SELECT person, reading FROM kept_readings WHERE organisation = ${id}`;
  if (stored.length + unstored.length === 0) return;
  for (const { person, reading } of [...stored, ...unstored]) {
    try {
      organisation.commit((change) => noteReading(change, person, JSON.parse(reading)));
    } catch (error) {
      if (canBeDoneLater(error)) return;
      log.note(4, `[engine] something that was read cannot be noted: ${error}`);
    }
  }
  unstored = [];
  installation.run`DELETE FROM kept_readings WHERE organisation = ${id}`;
}

/** What fails for another reason would fail again. */
const canBeDoneLater = (error: unknown) => error instanceof Refusal || troubleOf(error) !== undefined;

const idOf = (organisation: Reader) => organisation.row<{ id: string }>`SELECT id FROM organisation`?.id ?? "";
