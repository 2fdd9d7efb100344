import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { Change } from "../data/organisation.ts";
import type { TimedWork } from "../timekeeping.ts";
import { peerIn } from "./rooms.ts";

/** Pages report typing every second. After so long without a report it has ended. */
const SILENT_AFTER_MS = 5000;

/** Time of the last report, or undefined if others have been told that it ended. */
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

/** Ends the display of typing after a pause. */
export const endSilentTyping: TimedWork = ({ organisation, me }) => {
  if (heardAt === undefined || performance.now() - heardAt < SILENT_AFTER_MS) return;
  organisation.commit((change) => endTyping(change, me));
  heardAt = undefined;
};

/** Called when somebody goes offline while typing: nobody else would end the display. */
export function endTyping(change: Change, userId: UserId): void {
  const begun = change.rows<{ room: ConversationId }>`SELECT room FROM typing WHERE person = ${userId}`;
  for (const { room: conversationId } of begun) {
    tellTyping(change, { conversationId, userId, peer: peerIn(conversationId, userId) ?? userId, isTyping: false });
  }
}
