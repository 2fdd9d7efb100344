import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { keptTexts } from "../../lib/keptTexts.ts";

export interface BegunNotice {
  text: string;
  /** The published notice when editing began. Somebody else may publish another one meanwhile. */
  original: string;
}

const keyOf = (userId: UserId, conversationId: ConversationId) => `notice:${userId}:${conversationId}`;
const originalKeyOf = (userId: UserId, conversationId: ConversationId) => `notice-original:${userId}:${conversationId}`;

/** Unpublished texts of notices, which are kept when the window closes. */
export const begunNotice = {
  get(userId: UserId, conversationId: ConversationId): Partial<BegunNotice> {
    const text = keptTexts.get(keyOf(userId, conversationId));
    return text === undefined ? {} : { text, original: keptTexts.get(originalKeyOf(userId, conversationId)) };
  },

  /** Without a text the entry is removed. */
  async set(userId: UserId, conversationId: ConversationId, begun?: BegunNotice): Promise<void> {
    const key = originalKeyOf(userId, conversationId);
    if (keptTexts.get(key) !== begun?.original) keptTexts.set(key, begun?.original);
    await keptTexts.set(keyOf(userId, conversationId), begun?.text);
  },
};
