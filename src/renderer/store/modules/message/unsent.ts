import { computed, shallowReactive } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { type OnItsWay, outbox } from "../../../lib/messageAccess/outbox.ts";
import { useUser } from "../User.ts";

/**
 * Leaving: the engine usually has it before anybody could miss it. Slow: it has not, and may still.
 * Refused: it waits to go back to the draft. Failed: it waits for its writer to send it again.
 */
export type Fate = "leaving" | "slow" | "refused" | "failed";

export interface UnsentMessage extends OnItsWay {
  hasFailed: boolean;
}

const NONE: readonly UnsentMessage[] = [];

/** How far each message in the outbox has come. */
export function outboxFates() {
  const fates = shallowReactive(new Map<string, Fate>());
  const isShown = (fate?: Fate) => fate !== undefined && fate !== "leaving";

  /** What has left the text box and is not the engine's, in the order in which it was written. */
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
