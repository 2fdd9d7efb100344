import type { MessageSearch } from "../../../../bridge/commands/conversation.ts";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import type { HistoryFilters } from "./filters.ts";

const PAGE = 20;

/**
 * What was found in a conversation, page by page, the newest first. Each page is asked for by the time where the one
 * before has ended: what is recalled or written meanwhile moves none.
 */
export function hitsIn(
  conversationId: ConversationId,
  { startTime, sender, words }: HistoryFilters,
  counted: (total: number) => void,
): (before: MessageId | undefined) => Promise<PageMessage[]> {
  const asked: Omit<MessageSearch, "endTime"> = {
    searchType: "messagesInConver",
    conversationId,
    startTime,
    senderId: sender ?? 0,
    converKeywords: [...words],
    isNeedKeyword: false,
    pageCount: PAGE,
  };
  const found = new Map<MessageId, PageMessage>();

  return async (before) => {
    const last = before && found.get(before);
    for (let pageIndex = 1; ; pageIndex++) {
      const { code, data } = await requestInTime("conversation/search", {
        ...asked,
        endTime: last?.sendTime ?? 0,
        pageIndex,
      });
      if (code !== 0) throw new Error(`conversation/search answered ${code}`);
      const { messages = [], totalSize = messages.length } = data;
      if (!last) counted(totalSize);
      const older = messages.filter(({ sequence }) => !last || sequence < last.sequence);
      for (const message of older) found.set(message.messageId, message);
      // Of one second there may be more than fit on a page.
      if (older.length > 0 || messages.length < PAGE) return older.reverse();
    }
  };
}
