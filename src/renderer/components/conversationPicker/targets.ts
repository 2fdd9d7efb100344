import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { ChatTarget } from "../../../bridge/relayedMessages.ts";
import { getUserIdFromSingleConv } from "../../lib/conversation/conversationNames.ts";
import {
  isAppFolderConv,
  isCanSendMsgConversation,
  isCorpAppConversation,
  isExitConversation,
  isExternalConv,
  isFileAssistConv,
  isMasterAloneAfterConvDismissed,
  isMvNotiConv,
  isOutterConv,
} from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import type { ResultRow } from "../../lib/search/rows.ts";
import type { ConversationEntry } from "../../store/modules/message/state.ts";

/** The id of a chat's row. With a prefix, because the main list of the page may contain the same conversations. */
export const idOfRow = ({ conversationId }: Pick<ConversationEntry, "conversationId">): string =>
  `pick-${conversationId}`;

/** Conversations in which only applications write are not offered. The folder is, because it opens more chats. */
export function isOffered(entry: Pick<ConversationEntry, "conversationId">): boolean {
  if (isOutterConv(entry)) return true;
  const { conversationId } = entry;
  const { creatorId = "" as UserId } = conversation_cache.getConv(conversationId) ?? {};
  return !conversationId.startsWith("Y") && !isMvNotiConv({ conversationId, creatorId });
}

/** Whether messages can be sent there by this person. The folder of other companies contains only such chats. */
export function takesForward(
  { conversationId }: Pick<ConversationEntry, "conversationId">,
  isInFolder: boolean,
): boolean {
  const conversation = conversation_cache.peekConv(conversationId);
  if (!conversation) return false;
  if (isMasterAloneAfterConvDismissed(conversation) || isExitConversation(conversation)) return false;
  if (isInFolder || isOutterConv(conversation) || isFileAssistConv(conversation)) return true;
  const isOfPrograms = isAppFolderConv(conversation) || isCorpAppConversation(conversation);
  return isCanSendMsgConversation(conversation) && !isOfPrograms;
}

/** To people of other companies, or to the folder with their chats. */
export const leadsOutside = (entry: Pick<ConversationEntry, "conversationId">): boolean =>
  isOutterConv(entry) || isExternalConv(conversation_cache.peekConv(entry.conversationId));

/** A picked person also marks the chat with them. */
export function isPicked(id: ConversationId, picked: readonly ChatTarget[], me: UserId | undefined): boolean {
  return picked.some((target) =>
    "userId" in target
      ? getUserIdFromSingleConv(conversation_cache.getConv(id), me) === target.userId
      : target.conversationId === id,
  );
}

export function isRowPicked(row: ResultRow, picked: readonly ChatTarget[], me: UserId | undefined): boolean {
  if (row.type === "user") return isPersonPicked(row.user.userId, picked, me);
  return row.type === "conversation" && isPicked(row.conversation.conversationId, picked, me);
}

/** Also true when the chat with the person is picked. */
export function isPersonPicked(id: UserId, picked: readonly ChatTarget[], me: UserId | undefined): boolean {
  return picked.some((target) =>
    "userId" in target
      ? target.userId === id
      : getUserIdFromSingleConv(conversation_cache.getConv(target.conversationId), me) === id,
  );
}
