import type { MessageId } from "../../../../bridge/ids.ts";
import { MessageSource } from "../../../../common/codes/message.ts";

/** The open chat and the bar beside it may show the same message. */
export const rowIdOf = (messageId: string, source?: MessageSource): string =>
  `${source === MessageSource.sideHistoryMsg ? "History" : "Message"}:${messageId}`;
export const messageIdOf = ({ id }: Pick<Element, "id">): MessageId => id.slice(id.indexOf(":") + 1) as MessageId;

export const rowIn = (view: HTMLElement, messageId: MessageId): HTMLElement | undefined =>
  [...view.getElementsByTagName("article")].find((row) => messageIdOf(row) === messageId);

export const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement): number =>
  scrollHeight - scrollTop - clientHeight;

/** From the view's upper edge to the row's lower one: at its top a row may gain or lose the line with its time. */
export const placeIn = (view: HTMLElement, row: Element): number =>
  row.getBoundingClientRect().bottom - view.getBoundingClientRect().top;

/** The topmost first. None while another tab is in front. */
export function rowsInSight(view: HTMLElement): HTMLElement[] {
  const area = view.getBoundingClientRect();
  const rows = view.getElementsByTagName("article");
  // Asked for with every step of the wheel: only a few rows are measured.
  let [from, to] = [0, rows.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (rows[middle]!.getBoundingClientRect().bottom > area.top) to = middle;
    else from = middle + 1;
  }
  while (to < rows.length && rows[to]!.getBoundingClientRect().top < area.bottom) to += 1;
  return Array.from({ length: to - from }, (_, at) => rows[from + at]!);
}
