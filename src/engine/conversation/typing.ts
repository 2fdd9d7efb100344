import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { Change } from "../data/organisation.ts";
import type { TimedWork } from "../timekeeping.ts";
import { peerIn } from "./rooms.ts";

/** Pages report every second that somebody types. */
const SILENT_AFTER_MS = 5000;

/** When this client's person has typed last, as long as others are told that they type. */
let heardAt: number | undefined;

interface TypingChange {
  conversationId: ConversationId;
  userId: UserId;
  peer: UserId;
  isTyping: boolean;
}

export function tellTyping(change: Change, { conversationId, userId, peer, isTyping }: TypingChange): void {
  const changed = isTyping
    ? change.row`INSERT OR IGNORE INTO typing (room, person) VALUES (${conversationId}, ${userId}) RETURNING person`
    : change.row`DELETE FROM typing WHERE room = ${conversationId} AND person = ${userId} RETURNING person`;
  if (!changed || peer === userId) return;
  const eventData = { conversationId, userId, typeStatus: isTyping ? 1 : 0 } as const;
  const push = { eventName: "conversation/memberTypingStatusDidChange", eventData } as const;
  change.announce("pushTo", { userIds: [peer], push });
}

export function hearTyping(): void {
  heardAt = performance.now();
}

/** Half a sentence that nobody goes on with is a draft. */
export const endSilentTyping: TimedWork = ({ organisation, me }) => {
  if (heardAt === undefined || performance.now() - heardAt < SILENT_AFTER_MS) return;
  organisation.commit((change) => endTyping(change, me));
  heardAt = undefined;
};

/** For somebody who has gone in the middle of a sentence: the other side would wait for it for ever. */
export function endTyping(change: Change, userId: UserId): void {
  const begun = change.rows<{ room: ConversationId }>`SELECT room FROM typing WHERE person = ${userId}`;
  for (const { room: conversationId } of begun) {
    tellTyping(change, { conversationId, userId, peer: peerIn(conversationId, userId) ?? userId, isTyping: false });
  }
}
