import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { getUserIdFromSingleConv } from "../../lib/conversation/conversationNames.ts";
import {
  isAppFolderConv,
  isCanSendMsgConversation,
  isCorpAppConversation,
  isExitConversation,
  isFileAssistConv,
  isMasterAloneAfterConvDismissed,
  isMvNotiConv,
  isOutterConv,
} from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import type { ConversationEntry } from "../../store/modules/message/state.ts";

/** A conversation, or a person: they may have never written to each other. */
export type PickedTarget = { conversationId: ConversationId } | { userId: UserId };

/** Where programs write, nobody can send anything. The folder leads on to more conversations. */
export function isOffered(entry: Pick<ConversationEntry, "conversationId">): boolean {
  if (isOutterConv(entry)) return true;
  const { conversationId } = entry;
  const { creatorId = "" as UserId } = conversation_cache.getConv(conversationId) ?? {};
  return !conversationId.startsWith("Y") && !isMvNotiConv({ conversationId, creatorId });
}

/** Somebody is there to read it, and the person may write. In the folder of other companies there are only such. */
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

/** A chosen person stands for the chat with them, and for no other. */
export function isPicked(id: ConversationId, picked: readonly PickedTarget[], me: UserId | undefined): boolean {
  return picked.some((target) =>
    "userId" in target
      ? getUserIdFromSingleConv(conversation_cache.getConv(id), me) === target.userId
      : target.conversationId === id,
  );
}

/** Also by the chat with them. */
export function isPersonPicked(id: UserId, picked: readonly PickedTarget[], me: UserId | undefined): boolean {
  return picked.some((target) =>
    "userId" in target
      ? target.userId === id
      : getUserIdFromSingleConv(conversation_cache.getConv(target.conversationId), me) === id,
  );
}
