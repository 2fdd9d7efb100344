import type { MessageId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";

/** Codes by which pages know why a message was not sent. */
export const FAILURE = { unknown: 1, cancelled: 2, missing: 9, tooLarge: 11 } as const;
type Failure = (typeof FAILURE)[keyof typeof FAILURE];

/** Failures that could not be stored yet, because the disk is full or the organisation out of reach. */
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

/** Stores these failures as soon as that is possible. */
export function writeFailuresSoon(context: Pick<Context, "organisation">): void {
  try {
    writeFailures(context);
  } catch {
    // Until then `unwritten` says that they have failed.
  }
}
