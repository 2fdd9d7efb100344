import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage, SearchTags } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import type { PassOn } from "../../../store/modules/message/downloading.ts";

/** What every list may tell its cards. All of them take all of it. */
export interface CardProps {
  /** As `processMessages` has made it ready. */
  message: PageMessage;
  /** People may have names of their own there. Favourites come from many. */
  conversation?: ConversationRecord;
  /** The list in which it stands. Routes hand it over as text. */
  source?: MessageSource | `${MessageSource}`;
  /** A preview: nothing in it can be clicked. */
  disableClick?: boolean;
  /** Of the column for messages: what grows with it has its size before it is there. */
  columnWidth?: number;
  /** Histories, favourites and forwarded records: sizes do not depend on the column there. */
  historyConversation?: boolean;
  /** Unless the message has words of its own. */
  searchTags?: SearchTags;
  /** In its window a picture leads on to these, not to those of its conversation. */
  pictures?: () => PageMessage[];
  /** Where the window has a way of its own to pass messages on. */
  forward?: PassOn;
  /** It is picked together with others. */
  isOneOfSeveral?: boolean;
}

export const sourceOf = (given: CardProps["source"]) => Number(given ?? MessageSource.main) as MessageSource;

/** Of several articles each has a menu of its own, and is dragged by itself. */
export function partAt(message: PageMessage, { target }: Event): PageMessage {
  const article = target instanceof Element ? target.closest<HTMLElement>("[data-article]") : null;
  return article ? { ...message, articleIndex: Number(article.dataset.article) } : message;
}

/** By this id a list finds what it marks after a jump. Those in a record have their number behind it. */
export const markerOf = ({ messageId, fileIndex }: PageMessage): string => `markId:${messageId}${fileIndex ?? ""}`;
