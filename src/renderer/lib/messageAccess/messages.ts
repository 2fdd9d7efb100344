import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import type { ArgsOf, ResultOf } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { error } from "../log.ts";
import { requestInTime } from "../requestInTime.ts";

export const PAGE_SIZE = 21;

interface PageQuestion {
  /** The page begins beside this message, without it. If it is missing, the newest messages are read. */
  firstMessageId?: MessageId;
  count?: number;
  /** Reads newer messages instead of older ones. */
  isNew?: boolean;
}

/** The oldest first. Nothing when they cannot be read, because an empty page means the end of the conversation. */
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

/** In the order of the ids, without deleted messages. */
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

/** With code 0 the engine has accepted the message, which then comes into the lists by pushes. */
export async function handToEngine(payload: SendMessagePayload): Promise<ResultOf<"message/sendMessage">> {
  const answer = await requestInTime("message/sendMessage", payload);
  if (answer.code !== 0) error(`[sendMessage] ${payload.conversationId}: ${answer.code} ${answer.message}`);
  return answer;
}
