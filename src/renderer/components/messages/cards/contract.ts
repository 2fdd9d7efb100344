import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";

/** What every list may tell its cards. */
export interface CardProps {
  message: PageMessage;
  /** It is the one that was clicked last. */
  isSelected?: boolean;
  /** The list in which it stands. Routes hand it over as text. */
  source?: MessageSource | `${MessageSource}`;
  /** A preview: nothing in it can be clicked. */
  disableClick?: boolean;
}

export interface CardEvents {
  msgDrag: [event: DragEvent, message: PageMessage];
  msgDragEnd: [event: DragEvent, message: PageMessage];
}

export const sourceOf = (given: CardProps["source"]) => Number(given ?? MessageSource.main) as MessageSource;

/** By this id a list finds what it marks after a jump. */
export const markerOf = ({ messageId }: PageMessage): string => `markId:${messageId}`;
