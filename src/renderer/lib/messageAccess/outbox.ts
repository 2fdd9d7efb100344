import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { Piece } from "../content/content.ts";
import { keptTexts } from "../keptTexts.ts";
import { error } from "../log.ts";

/** A message that has left the text box, and that the engine has not confirmed. */
export interface OutboxEntry {
  clientId: string;
  conversationId: ConversationId;
  pieces: Piece[];
  needConfirmMsg: boolean;
}

const keyOf = (userId: UserId) => `outbox:${userId}`;

/** The unconfirmed messages. They are stored, so that nothing is lost when the program ends. */
export const outbox = {
  read(userId: UserId): OutboxEntry[] {
    try {
      return JSON.parse(keptTexts.get(keyOf(userId)) ?? "[]");
    } catch {
      error("[outbox] unreadable");
      return [];
    }
  },

  /** Resolves when they are stored. Before that, a killed program would start with the old draft. */
  add(userId: UserId, added: OutboxEntry[]): Promise<void> {
    write(userId, [...outbox.read(userId), ...added]);
    return keptTexts.writeAtOnce();
  },

  remove(userId: UserId, gone: Pick<OutboxEntry, "clientId">[]): void {
    if (gone.length === 0) return;
    const ids = new Set(gone.map(({ clientId }) => clientId));
    write(
      userId,
      outbox.read(userId).filter(({ clientId }) => !ids.has(clientId)),
    );
  },
};

function write(userId: UserId, entries: OutboxEntry[]): void {
  keptTexts.set(keyOf(userId), entries.length > 0 ? JSON.stringify(entries) : undefined);
}
