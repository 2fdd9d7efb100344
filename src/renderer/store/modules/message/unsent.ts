import { computed, shallowReactive } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { type OutboxEntry, outbox } from "../../../lib/messageAccess/outbox.ts";
import { useUser } from "../User.ts";

/**
 * "leaving": handed to the engine a moment ago, not shown yet. "slow": shown as being sent. "refused": about to go back
 * to the draft. "failed": waits until its writer sends it again.
 */
export type SendingState = "leaving" | "slow" | "refused" | "failed";

export interface UnsentMessage extends OutboxEntry {
  hasFailed: boolean;
}

const NONE: readonly UnsentMessage[] = [];

/** The state of each message in the outbox. */
export function outboxStates() {
  const states = shallowReactive(new Map<string, SendingState>());
  /** Messages after which the person has scrolled up before the engine had them: they do not lead the view away. */
  const passed = new Set<string>();
  const isShown = (state?: SendingState) => state !== undefined && state !== "leaving";

  /**
   * Messages that have left the text box and that the engine does not have yet, in the order in which they were
   * written.
   */
  const unsentMessages = computed(() => {
    const { userId } = useUser().currUserInfo;
    if (!userId || ![...states.values()].some(isShown)) return NONE;
    return outbox
      .read(userId)
      .filter(({ clientId }) => isShown(states.get(clientId)))
      .map((entry): UnsentMessage => ({ ...entry, hasFailed: states.get(entry.clientId) === "failed" }));
  });

  return {
    unsentMessages,
    stateOf: ({ clientId }: Pick<OutboxEntry, "clientId">) => states.get(clientId),
    /** To be called when the person scrolls up. */
    passUnsent(): void {
      for (const [clientId, state] of states) if (state === "leaving" || state === "slow") passed.add(clientId);
    },
    wasPassed: ({ clientId }: Pick<OutboxEntry, "clientId">) => passed.has(clientId),
    mark(entries: OutboxEntry[], state: SendingState): void {
      for (const { clientId } of entries) {
        states.set(clientId, state);
        if (state === "failed") passed.delete(clientId); // it may be sent again
      }
    },
    takeOut(userId: UserId, entries: Pick<OutboxEntry, "clientId">[]): void {
      outbox.remove(userId, entries);
      for (const { clientId } of entries) states.delete(clientId);
    },
  };
}
