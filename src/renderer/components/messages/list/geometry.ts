import type { MessageId } from "../../../../bridge/ids.ts";
import { MessageSource } from "../../../../common/codes/message.ts";

/**
 * The id of a message's row. It depends on the list, because a conversation and its history beside it can show the same
 * message.
 */
export const rowIdOf = (messageId: string, source?: MessageSource): string =>
  `${source === MessageSource.sideHistoryMsg ? "History" : "Message"}:${messageId}`;
export const messageIdOf = ({ id }: Pick<Element, "id">): MessageId => id.slice(id.indexOf(":") + 1) as MessageId;

export const rowIn = (view: HTMLElement, messageId: MessageId): HTMLElement | undefined =>
  [...view.getElementsByTagName("article")].find((row) => messageIdOf(row) === messageId);

export const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement): number =>
  scrollHeight - scrollTop - clientHeight;

/**
 * The distance from the top of the view to the bottom of a row. The top of the row is not used, because a line with the
 * time can appear there.
 */
export const placeIn = (view: HTMLElement, row: Element): number =>
  row.getBoundingClientRect().bottom - view.getBoundingClientRect().top;

/** Whether at least half of a row can be seen, or half of the view is full of it. */
export function isMostlyIn(view: HTMLElement, row: Element): boolean {
  const [area, box] = [view.getBoundingClientRect(), row.getBoundingClientRect()];
  const seen = Math.min(area.bottom, box.bottom) - Math.max(area.top, box.top);
  return seen >= Math.min(area.height, box.height) / 2;
}

/** The visible rows from top to bottom. None in a hidden tab. */
export function rowsInSight(view: HTMLElement): HTMLElement[] {
  const area = view.getBoundingClientRect();
  const rows = view.getElementsByTagName("article");
  // A binary search, because this runs at each step of the wheel and measuring all rows would be slow.
  let [from, to] = [0, rows.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (rows[middle]!.getBoundingClientRect().bottom > area.top) to = middle;
    else from = middle + 1;
  }
  while (to < rows.length && rows[to]!.getBoundingClientRect().top < area.bottom) to += 1;
  return Array.from({ length: to - from }, (_, at) => rows[from + at]!);
}
