import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { keptTexts } from "../keptTexts.ts";
import { error } from "../log.ts";

/** What somebody has begun to write in a conversation. It outlasts the program. */
export interface ConversationExtInfo {
  /** The editor's markup. */
  draftContent?: string;
  /** The editor's steps. */
  draftContents?: { ops: unknown[] };
  /** What the conversation's row shows. */
  draftText?: string;
  /** Readers shall confirm it. */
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

/** Other fields of the stored draft stay. An empty draft is not worth a new entry. */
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

/** Somebody writes or sends one in another window. */
export function onDraftElsewhere(userId: () => UserId | undefined, hear: (id: ConversationId) => void): void {
  globalThis.addEventListener?.("storage", ({ key }) => {
    const own = `${userId()}:`;
    if (key?.startsWith(own)) hear(key.slice(own.length) as ConversationId);
  });
}

/** Brings back what the program's sudden end has cost. Answers the conversations of this person that it concerns. */
export async function restoreConversationExtInfos(userId: UserId): Promise<ConversationId[]> {
  const own = (await keptTexts.restore()).filter((key) => key.startsWith(`${userId}:`));
  return own.map((key) => key.slice(userId.length + 1) as ConversationId);
}
