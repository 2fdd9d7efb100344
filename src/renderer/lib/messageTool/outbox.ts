import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { Piece } from "../content/content.ts";
import { error } from "../log.ts";

/** Handed to the engine, which has not answered yet. */
export interface OnItsWay {
  clientId: string;
  conversationId: ConversationId;
  pieces: Piece[];
  needConfirmMsg: boolean;
}

const keyOf = (userId: UserId) => `${userId}:outbox`;

/** It outlasts the program: whatever ends it, nothing written is lost between the text box and the engine. */
export const outbox = {
  read(userId: UserId): OnItsWay[] {
    try {
      return JSON.parse(localStorage.getItem(keyOf(userId)) ?? "[]");
    } catch {
      error("[outbox] unreadable");
      return [];
    }
  },

  add(userId: UserId, added: OnItsWay[]): void {
    write(userId, [...outbox.read(userId), ...added]);
  },

  remove(userId: UserId, gone: OnItsWay[]): void {
    const ids = new Set(gone.map(({ clientId }) => clientId));
    write(
      userId,
      outbox.read(userId).filter(({ clientId }) => !ids.has(clientId)),
    );
  },
};

function write(userId: UserId, entries: OnItsWay[]): void {
  if (entries.length > 0) localStorage.setItem(keyOf(userId), JSON.stringify(entries));
  else localStorage.removeItem(keyOf(userId));
}
