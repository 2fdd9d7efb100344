import { nextTick, type Ref, readonly, ref, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { useIsSeen } from "../../../store/seen.ts";
import { distanceToEnd, placeIn, rowIn, rowsInSight } from "./geometry.ts";

/** Older and newer messages are fetched before somebody gets to the end of what is listed. */
export const FETCH_WITHIN_PX = 1500;
const LOWEST_ROW_PX = 34;
/** Scrolling follows its wheel or key within this time. */
const HAND_LASTS_MS = 250;

export type Scroller = ReturnType<typeof useScroller>;

/**
 * Keeps somebody's place among rows that come, go and change their height. At the end the view follows what is added.
 * Anywhere else the browser keeps the line that is being read, without stopping the wheel.
 */
export function useScroller(element: Ref<HTMLElement | null>, rows: () => unknown, isLastListed: () => boolean) {
  const isSeen = useIsSeen();
  const isAtEnd = ref(true);
  /** Somebody is being led to it: its row has to be there. */
  const wantedId = ref<MessageId>();
  let last = { offset: 0, range: 0 };
  let pushedUpAt = Number.NEGATIVE_INFINITY;

  /** Behind another tab it has no size, and says nothing true about its place. */
  const shown = () => (element.value?.clientHeight ? element.value : undefined);
  const isPushedUp = () => performance.now() - pushedUpAt < HAND_LASTS_MS;
  const measure = (view: HTMLElement) => ({ offset: view.scrollTop, range: view.scrollHeight - view.clientHeight });

  function moveTo(view: HTMLElement, offset: number): void {
    view.scrollTop = offset;
    last = measure(view);
  }

  /** After anything has moved or changed its size, before it is painted. How far the view has moved down. */
  function update(): number {
    const view = shown();
    if (!view) return 0;
    const now = measure(view);
    const moved = now.offset - last.offset;
    // Rows may change at the very moment when somebody leaves the end. They must not be pulled back. In a window that
    // nobody uses it was a row that has shrunk, such as a recalled message, before others came.
    const isByHand = isPushedUp() || (moved < 0 && now.range >= last.range && isSeen());
    const isEndMoved = now.range !== last.range && !isByHand;
    last = now;
    if (isAtEnd.value && isEndMoved) moveTo(view, now.range);
    isAtEnd.value = isLastListed() && distanceToEnd(view) <= 1;
    return moved;
  }

  async function showEnd(): Promise<void> {
    isAtEnd.value = true;
    pushedUpAt = Number.NEGATIVE_INFINITY;
    await nextTick();
    isAtEnd.value = true;
    const view = shown();
    if (view) moveTo(view, view.scrollHeight);
  }

  /** In the middle, unless the place of its lower edge is given. False when too little is listed below it. */
  async function showRow(messageId: MessageId, place?: number | "top"): Promise<boolean> {
    isAtEnd.value = false;
    wantedId.value = messageId;
    await nextTick();
    wantedId.value = undefined;
    const view = shown();
    const row = view && rowIn(view, messageId);
    if (!row) return true;
    const middle = Math.max(row.offsetHeight, (view.clientHeight + row.offsetHeight) / 2);
    const wanted = place === "top" ? row.offsetHeight : (place ?? middle);
    const offset = view.scrollTop + placeIn(view, row) - wanted;
    moveTo(view, offset);
    isAtEnd.value = isLastListed() && distanceToEnd(view) <= 1;
    return offset <= last.range;
  }

  /** A row that moves down to the end would take the browser's line up with it, as if somebody had left the end. */
  watch([element, isAtEnd], ([view]) => view?.style.setProperty("overflow-anchor", isAtEnd.value ? "none" : "auto"));

  /** At its very top the browser keeps nothing. */
  watch(rows, async () => {
    const view = shown();
    if (!view || view.scrollTop > 0 || isAtEnd.value) return;
    const [row] = rowsInSight(view);
    const place = row ? placeIn(view, row) : 0;
    await nextTick();
    if (row?.isConnected) moveTo(view, view.scrollTop + placeIn(view, row) - place);
  });

  return {
    isAtEnd: readonly(isAtEnd),
    wantedId: readonly(wantedId),
    isFollowing: () => isAtEnd.value && !isPushedUp(),
    shown,
    update,
    showEnd,
    showRow,
    pushedUp(): void {
      if (shown()?.scrollTop) pushedUpAt = performance.now();
    },
  };
}

/** Of thousands that come one after the other only the newest are drawn. On the way up the others are read again. */
export function useShortList(
  { shown, isFollowing }: Pick<Scroller, "shown" | "isFollowing">,
  rows: () => { length: number },
  keepNewest: (count: number) => void,
): void {
  watch(rows, ({ length }) => {
    const needed = Math.ceil(((shown()?.clientHeight ?? 0) + FETCH_WITHIN_PX) / LOWEST_ROW_PX);
    if (length > 2 * needed && isFollowing()) keepNewest(needed);
  });
}
