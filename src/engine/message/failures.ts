import type { MessageId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";

/** A full disk or a lost organisation takes not even the word that a message has failed. These wait for it. */
const unwritten = new Set<MessageId>();

export const hasFailedUnwritten = (id: MessageId): boolean => unwritten.has(id);

export function markAsFailed(context: Pick<Context, "organisation">, id: MessageId): void {
  unwritten.add(id);
  writeFailuresSoon(context);
}

export function writeFailures({ organisation }: Pick<Context, "organisation">): void {
  if (unwritten.size === 0) return;
  const ids = JSON.stringify([...unwritten]);
  organisation.commit(
    (change) => change.run`
      UPDATE messages SET state = 'failed' WHERE state = 'sending' AND id IN (SELECT value FROM json_each(${ids}))`,
  );
  unwritten.clear();
}

/** It is tried again until it succeeds. */
export function writeFailuresSoon(context: Pick<Context, "organisation">): void {
  try {
    writeFailures(context);
  } catch {
    // Until then they are read as failed.
  }
}
