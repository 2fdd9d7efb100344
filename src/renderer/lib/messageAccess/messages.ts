import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import type { ArgsOf, ResultOf } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { error } from "../log.ts";
import { requestInTime } from "../requestInTime.ts";

export const PAGE_SIZE = 21;

interface PageQuestion {
  /** Not in the answer itself. Without it the newest are meant. */
  firstMessageId?: MessageId;
  count?: number;
  /** Those after it, not before. */
  isNew?: boolean;
}

/** The oldest first. Nothing when they cannot be read: an empty page is the end of the conversation. */
export async function getConversationMessages(
  conversationId: ConversationId,
  { firstMessageId, count = PAGE_SIZE, isNew = false }: PageQuestion = {},
): Promise<PageMessage[] | undefined> {
  const asked = { conversationId, count, firstMessageId: firstMessageId ?? ("0" as const), isNew, isBrief: true };
  const { code, data } = await requestInTime("message/getConversationMessages", asked);
  if (code === 0) return data.messages.reverse();
  error(`[getConversationMessages] ${conversationId}: ${code}`);
  return undefined;
}

/** In the order asked, without those that are gone. */
export async function getMessagesByIds(
  messageIds: MessageId[],
  { isBrief = true, collectionId }: { isBrief?: boolean; collectionId?: string } = {},
): Promise<PageMessage[]> {
  if (messageIds.length === 0) return [];
  const { code, data } = await requestInTime("message/getMessages", { messageIds, isBrief, collectionId });
  if (code !== 0) error(`[getMessages] ${code}`);
  return code === 0 ? data.messages : [];
}

export type SendMessagePayload = ArgsOf<"message/sendMessage">;

/** With code 0 the message is the engine's. It comes into the lists by pushes, like those of everybody else. */
export async function handToEngine(payload: SendMessagePayload): Promise<ResultOf<"message/sendMessage">> {
  const answer = await requestInTime("message/sendMessage", payload);
  if (answer.code !== 0) error(`[sendMessage] ${payload.conversationId}: ${answer.code} ${answer.message}`);
  return answer;
}
