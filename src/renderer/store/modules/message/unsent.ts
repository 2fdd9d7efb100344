import { computed, shallowReactive } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { type OnItsWay, outbox } from "../../../lib/messageAccess/outbox.ts";
import { useUser } from "../User.ts";

/**
 * "leaving": handed to the engine a moment ago, not shown yet. "slow": shown as being sent. "refused": about to go back
 * to the draft. "failed": waits until its writer sends it again.
 */
export type Fate = "leaving" | "slow" | "refused" | "failed";

export interface UnsentMessage extends OnItsWay {
  hasFailed: boolean;
}

const NONE: readonly UnsentMessage[] = [];

/** The state of each message in the outbox. */
export function outboxFates() {
  const fates = shallowReactive(new Map<string, Fate>());
  const isShown = (fate?: Fate) => fate !== undefined && fate !== "leaving";

  /**
   * Messages that have left the text box and that the engine does not have yet, in the order in which they were
   * written.
   */
  const unsentMessages = computed(() => {
    const { userId } = useUser().currUserInfo;
    if (!userId || ![...fates.values()].some(isShown)) return NONE;
    return outbox
      .read(userId)
      .filter(({ clientId }) => isShown(fates.get(clientId)))
      .map((entry): UnsentMessage => ({ ...entry, hasFailed: fates.get(entry.clientId) === "failed" }));
  });

  return {
    unsentMessages,
    fateOf: ({ clientId }: Pick<OnItsWay, "clientId">) => fates.get(clientId),
    mark(entries: OnItsWay[], fate: Fate): void {
      for (const { clientId } of entries) fates.set(clientId, fate);
    },
    takeOut(userId: UserId, entries: Pick<OnItsWay, "clientId">[]): void {
      outbox.remove(userId, entries);
      for (const { clientId } of entries) fates.delete(clientId);
    },
  };
}
