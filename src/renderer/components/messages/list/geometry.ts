import type { MessageId } from "../../../../bridge/ids.ts";

const PREFIX = "Message:";

export const rowIdOf = (messageId: string): string => PREFIX + messageId;
export const messageIdOf = (row: Pick<Element, "id">): MessageId => row.id.slice(PREFIX.length) as MessageId;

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
