import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage, SearchTags } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import type { PassOn } from "../../../store/modules/message/downloading.ts";

/** What lists pass to the cards of their messages. */
export interface CardProps {
  /** Prepared by `processMessages`. */
  message: PageMessage;
  /** For the names that people have in this conversation. Left out for favourites, which come from many. */
  conversation?: ConversationRecord;
  /** The kind of list that shows the message. A string when it comes from the address of a page. */
  source?: MessageSource | `${MessageSource}`;
  /** For previews, in which nothing can be clicked. */
  disableClick?: boolean;
  /** The width of the message column, so that pictures have their size before they are loaded. */
  columnWidth?: number;
  /** For histories, favourites and forwarded records, where sizes do not depend on the column. */
  historyConversation?: boolean;
  /** Words to mark, unless the message has its own. */
  searchTags?: SearchTags;
  /** The pictures to which the picture viewer can go on, instead of those of the conversation. */
  pictures?: () => PageMessage[];
  /** For windows that forward messages in their own way. */
  forward?: PassOn;
  /** Picked together with other messages. */
  isOneOfSeveral?: boolean;
}

export const sourceOf = (given: CardProps["source"]) => Number(given ?? MessageSource.main) as MessageSource;

/**
 * The message, or the article in it on which the event happened, because each article has its own menu and can be
 * dragged alone.
 */
export function partAt(message: PageMessage, { target }: Event): PageMessage {
  const article = target instanceof Element ? target.closest<HTMLElement>("[data-article]") : null;
  return article ? { ...message, articleIndex: Number(article.dataset.article) } : message;
}

/**
 * The id of a card's element, by which lists find a message after a jump. Messages in a record also have their number.
 */
export const markerOf = ({ messageId, fileIndex }: PageMessage): string => `markId:${messageId}${fileIndex ?? ""}`;
