import type { ConversationId } from "../../../../bridge/ids.ts";

export type PushOrder = ReturnType<typeof createPushOrder>;

/** Answers and pushes overtake each other, and somebody may sign out while an answer is on its way. */
export function createPushOrder() {
  let count = 0;
  /** When each conversation was last pushed. Every session has its own. */
  let last = new Map<ConversationId, number>();

  return {
    note(id: ConversationId): void {
      count += 1;
      last.set(id, count);
    },

    forget(): void {
      last = new Map();
    },

    /** To be called before the engine is asked. */
    beforeQuestion() {
      const [session, asked] = [last, count];
      return {
        isSessionOver: () => session !== last,
        /** What has been pushed since is newer than the answer. */
        isPushedSince: (id: ConversationId) => (session.get(id) ?? 0) > asked,
      };
    },
  };
}
