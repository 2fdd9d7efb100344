import type { MessageId } from "../../bridge/ids.ts";
import type { TransferFailure } from "../../common/codes/message.ts";
import type { ValueOf } from "../../common/valueOf.ts";
import type { Context } from "../context.ts";

/** As it is stored. */
export type DeliveryState = "sending" | "sent" | "failed";
type Failure = ValueOf<typeof TransferFailure>;

/** Failures that could not be stored yet, because the disk is full or the organisation out of reach. */
const unwritten = new Map<MessageId, Failure>();

/** Messages that this client is delivering, with what cancels each. They go on when the session ends. */
export const deliveries = new Map<MessageId, AbortController>();

/**
 * What the sender is told. The stored state can be wrong: the next session, and another client of the same person, store
 * everything that is still on its way as failed.
 */
export function presentState(id: MessageId, stored: DeliveryState): DeliveryState {
  if (unwritten.has(id)) return "failed";
  return stored === "failed" && deliveries.has(id) ? "sending" : stored;
}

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
      FROM json_each(${failures}) AS failures WHERE state <> 'sent' AND messages.id = failures.key`,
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
