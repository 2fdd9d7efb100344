import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { keptTexts } from "../keptTexts.ts";
import { error } from "../log.ts";

/** The draft of a conversation. It is there again after a restart. */
export interface ConversationExtInfo {
  /** The text box's content as markup. */
  draftContent?: string;
  /** The text box's content as a list of its steps. */
  draftContents?: { ops: unknown[] };
  /** The text in the conversation's row. */
  draftText?: string;
  /** Readers are asked to confirm the message. */
  needConfirmMsg?: boolean;
}

const keyOf = (userId: UserId, conversationId: ConversationId) => `${userId}:${conversationId}`;

export function getConversationExtInfoFromDb(
  conversationId: ConversationId,
  userId: UserId,
): ConversationExtInfo | undefined {
  const text = keptTexts.get(keyOf(userId, conversationId));
  if (text === undefined) return undefined;
  try {
    return JSON.parse(text) ?? {};
  } catch {
    error(`[getConversationExtInfoFromDb] ${conversationId}`);
    return {};
  }
}

/** Keeps other fields of the stored draft. An empty draft makes no new entry. */
export function setConversationExtInfoToDb(
  conversationId: ConversationId,
  { draftContent, draftContents, draftText, needConfirmMsg }: ConversationExtInfo,
  userId: UserId,
): void {
  const stored = getConversationExtInfoFromDb(conversationId, userId);
  if (!draftText && !stored) return;
  const draft = { ...stored, draftContent, draftContents, draftText, needConfirmMsg };
  keptTexts.set(keyOf(userId, conversationId), JSON.stringify(draft));
}

export function deleteConversationExtInfoFromDb(conversationId: ConversationId, userId: UserId): void {
  keptTexts.set(keyOf(userId, conversationId), undefined);
}

/** Calls `hear` when a draft was changed in another window. */
export function onDraftElsewhere(userId: () => UserId | undefined, hear: (id: ConversationId) => void): void {
  globalThis.addEventListener?.("storage", ({ key }) => {
    const own = `${userId()}:`;
    if (key?.startsWith(own)) hear(key.slice(own.length) as ConversationId);
  });
}

/** Restores drafts that were lost when the program was killed. Answers their conversations. */
export async function restoreConversationExtInfos(userId: UserId): Promise<ConversationId[]> {
  const own = (await keptTexts.restore()).filter((key) => key.startsWith(`${userId}:`));
  return own.map((key) => key.slice(userId.length + 1) as ConversationId);
}
