import type { ConversationId } from "../../../../bridge/ids.ts";

export type PushOrder = ReturnType<typeof createPushOrder>;

/** Tells whether an answer of the engine is older than a push, or belongs to a session that has ended. */
export function createPushOrder() {
  let count = 0;
  /** When each conversation was last pushed, in this session. */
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
        /** True when a push has come since the question: then the answer is older. */
        isPushedSince: (id: ConversationId) => (session.get(id) ?? 0) > asked,
      };
    },
  };
}
