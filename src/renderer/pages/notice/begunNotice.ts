import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { keptTexts } from "../../lib/keptTexts.ts";

const keyOf = (userId: UserId, conversationId: ConversationId) => `notice:${userId}:${conversationId}`;

/** The notice that somebody has begun to write for a group, and neither published nor given up. */
export const begunNotice = {
  get: (userId: UserId, conversationId: ConversationId) => keptTexts.get(keyOf(userId, conversationId)),
  /** Without a text it is done with. */
  set: (userId: UserId, conversationId: ConversationId, text?: string) =>
    keptTexts.set(keyOf(userId, conversationId), text),
};
