import type { MessageId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";

/** Why a message did not arrive, as pages know it. */
export const FAILURE = { unknown: 1, cancelled: 2, tooLarge: 11 } as const;
type Failure = (typeof FAILURE)[keyof typeof FAILURE];

/** A full disk or a lost organisation takes not even the word that a message has failed. These wait for it. */
const unwritten = new Map<MessageId, Failure>();

export const unwrittenFailure = (id: MessageId): Failure | undefined => unwritten.get(id);

export function markAsFailed(context: Pick<Context, "organisation">, id: MessageId, failure: Failure): void {
  unwritten.set(id, failure);
  writeFailuresSoon(context);
}

export function writeFailures({ organisation }: Pick<Context, "organisation">): void {
  if (unwritten.size === 0) return;
  const failures = JSON.stringify(Object.fromEntries(unwritten));
  organisation.commit(
    (change) => change.run`
      UPDATE messages SET state = 'failed', content = json_set(content, '$.failure', failures.value)
      FROM json_each(${failures}) AS failures WHERE state = 'sending' AND messages.id = failures.key`,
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
