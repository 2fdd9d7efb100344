import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { Piece } from "../content/content.ts";
import { keptTexts } from "../keptTexts.ts";
import { error } from "../log.ts";

/** It has left the text box, and the engine has not said that it has it. */
export interface OnItsWay {
  clientId: string;
  conversationId: ConversationId;
  pieces: Piece[];
  needConfirmMsg: boolean;
}

const keyOf = (userId: UserId) => `outbox:${userId}`;

/** It outlasts the program: whatever ends it, nothing written is lost between the text box and the engine. */
export const outbox = {
  read(userId: UserId): OnItsWay[] {
    try {
      return JSON.parse(keptTexts.get(keyOf(userId)) ?? "[]");
    } catch {
      error("[outbox] unreadable");
      return [];
    }
  },

  /** Done when it is kept. Until then a kill would bring back the draft. */
  add(userId: UserId, added: OnItsWay[]): Promise<void> {
    write(userId, [...outbox.read(userId), ...added]);
    return keptTexts.writeAtOnce();
  },

  remove(userId: UserId, gone: Pick<OnItsWay, "clientId">[]): void {
    if (gone.length === 0) return;
    const ids = new Set(gone.map(({ clientId }) => clientId));
    write(
      userId,
      outbox.read(userId).filter(({ clientId }) => !ids.has(clientId)),
    );
  },
};

function write(userId: UserId, entries: OnItsWay[]): void {
  keptTexts.set(keyOf(userId), entries.length > 0 ? JSON.stringify(entries) : undefined);
}
