import type { MessageSearch } from "../../../../bridge/commands/conversation.ts";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import type { HistoryFilters } from "./filters.ts";

const PAGE = 20;

/**
 * Searches a conversation, page by page, the newest hits first. Each page begins at the time at which the last one has
 * ended, so that new and recalled messages do not move it.
 */
export function hitsIn(
  conversationId: ConversationId,
  { startTime, sender, words }: HistoryFilters,
  counted: (total: number) => void,
) {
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
  /** The time of the newest hit: what was said later does not belong to this search. */
  let until = 0;

  async function find(times: { endTime: number; pageIndex: number }) {
    const { code, data } = await requestInTime("conversation/search", { ...asked, ...times });
    if (code !== 0) throw new Error(`conversation/search answered ${code}`);
    const { messages = [], totalSize = messages.length } = data;
    return { messages, totalSize };
  }

  async function read(before: MessageId | undefined): Promise<PageMessage[]> {
    const last = before && found.get(before);
    for (let pageIndex = 1; ; pageIndex++) {
      const { messages, totalSize } = await find({ endTime: last?.sendTime ?? 0, pageIndex });
      if (!last) {
        until = messages[0]?.sendTime ?? 0;
        counted(totalSize);
      }
      const older = messages.filter(({ sequence }) => !last || sequence < last.sequence);
      for (const message of older) found.set(message.messageId, message);
      // There may be more messages within one second than fit on a page.
      if (older.length > 0 || messages.length < PAGE) return older.reverse();
    }
  }

  /** To be called when messages were recalled or deleted. */
  async function recount(): Promise<void> {
    if (until > 0) counted((await find({ endTime: until, pageIndex: 1 })).totalSize);
  }

  return { read, recount };
}
