import { computed, nextTick, onScopeDispose, type Ref, readonly, ref, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { topDialog } from "../../../lib/topLayer.ts";
import { distanceToEnd, placeIn, rowIn, rowsInSight } from "./geometry.ts";

/** Messages are loaded at this distance from the end of the list, before somebody reaches it. */
export const FETCH_WITHIN_PX = 1500;
const LOWEST_ROW_PX = 34;
/** Scrolling within this time after the wheel, a key or the scroll bar was used was caused by the person. */
const PUSH_LASTS_MS = 250;
/** So long after rows were added above, the wheel can still start from the position before that. */
const ADDITION_LASTS_MS = 500;

export type Scroller = ReturnType<typeof useScroller>;

/**
 * Keeps the reading position while rows are added, removed or change their height. At the end the view follows new
 * messages. For everything else there is the browser's scroll anchoring, which does not interrupt the wheel.
 */
export function useScroller(
  element: Ref<HTMLElement | null>,
  rows: () => readonly unknown[],
  isLastListed: () => boolean,
  isTicking: () => boolean = () => false,
) {
  const push = usePush();
  const isHeld = useHeld(element, pushedUp, catchUp);
  /** What somebody selects, presses or ticks stays under the pointer. */
  const isInUse = () => isHeld() || isTicking();
  const isAtEnd = ref(true);
  /** The message to which the list is about to jump, whose row has to be drawn. */
  const wantedId = ref<MessageId>();
  /** Rows came at the end while others were in use. The view follows afterwards. */
  const isBehind = ref(false);
  let last: ReturnType<typeof measure> = { offset: 0, range: 0, row: undefined };
  /** The latest rows that were added above, and the position before that. */
  let addition = { height: 0, from: 0, at: Number.NEGATIVE_INFINITY };

  /** Nothing while the view is in a hidden tab, where its size and position are 0. */
  const shown = () => (element.value?.clientHeight ? element.value : undefined);
  const measure = (view: HTMLElement) => ({
    offset: view.scrollTop,
    range: view.scrollHeight - view.clientHeight,
    row: rows().at(-1),
  });

  function moveTo(view: HTMLElement, offset: number): void {
    view.scrollTop = offset;
    last = measure(view);
  }

  /**
   * Has to be called after each change of position or size, before the browser paints. Answers how far the view has
   * moved down.
   */
  function update(): number {
    const view = shown();
    if (!view) return 0;
    const now = measure(view);
    const moved = now.offset - last.offset;
    const grown = now.range - last.range;
    // When the wheel is turned in the moment in which rows are added above, the browser starts from the position before
    // that: the view would jump up by their whole height. The key Home moves it far too, but not as far in one frame.
    const isFresh = performance.now() - addition.at < ADDITION_LASTS_MS && !isHeld();
    if (isFresh && grown === 0 && moved < view.clientHeight - addition.height && now.offset <= addition.from) {
      const { offset } = last;
      moveTo(view, now.offset + addition.height);
      return last.offset - offset;
    }
    if (moved > 0 && grown > view.clientHeight) {
      addition = { height: grown, from: last.offset, at: performance.now() };
    }
    // Rows can change in the moment in which somebody scrolls up from the end. The view must not go back then. Without
    // a hand on the list, a smaller position has another reason: a row has shrunk, such as a recalled message, before
    // others were added.
    const isByHand = push.isOn() || (moved !== 0 && isHeld());
    const isEndMoved = (grown !== 0 || isBehind.value) && !isByHand;
    const isEndNew = isBehind.value || now.row !== last.row; // otherwise rows were added above
    last = now;
    if (isAtEnd.value && isEndMoved && distanceToEnd(view) > 0) {
      isBehind.value = isEndNew && isInUse();
      if (isBehind.value) return moved;
      moveTo(view, now.range);
    }
    isBehind.value = false;
    isAtEnd.value = isLastListed() && distanceToEnd(view) <= 1;
    return moved;
  }

  /** Counts as scrolling, so that the rows that came meanwhile are seen. */
  function catchUp(): void {
    const view = shown();
    if (!view || !isBehind.value || isInUse()) return;
    isBehind.value = false;
    view.scrollTop = view.scrollHeight;
  }
  watch(isTicking, catchUp, { flush: "post" });

  async function showEnd(): Promise<void> {
    isBehind.value = false;
    isAtEnd.value = true;
    push.end();
    await nextTick();
    isAtEnd.value = true;
    const view = shown();
    if (view) moveTo(view, view.scrollHeight);
  }

  /**
   * Shows a row in the middle of the view, or with its bottom at `place`. False if too few rows are listed below it.
   */
  async function showRow(messageId: MessageId, place?: number | "top"): Promise<boolean> {
    isBehind.value = false;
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

  function pushedUp(): void {
    if (shown()?.scrollTop) push.begin();
  }

  /**
   * When a row moves down to the end, those below it move up. Scroll anchoring would follow them, which looks as if
   * somebody left the end. So there it is only on when rows are added above.
   */
  watch([rows, isAtEnd], ([now, isFollowing], [before]) => {
    const isEndChanged = isFollowing && now.at(-1) !== before.at(-1);
    element.value?.style.setProperty("overflow-anchor", isEndChanged ? "none" : "auto");
  });

  /** At the very top the browser does not anchor, so the position is restored here. */
  watch(rows, async () => {
    const view = shown();
    if (!view || view.scrollTop > 0 || isAtEnd.value) return;
    const [row] = rowsInSight(view);
    const place = row ? placeIn(view, row) : 0;
    await nextTick();
    if (row?.isConnected) moveTo(view, view.scrollTop + placeIn(view, row) - place);
  });

  return {
    isAtEnd: computed(() => isAtEnd.value && !isBehind.value),
    /** Also true while the view waits to follow the rows at the end. */
    belongsToEnd: () => isAtEnd.value,
    wantedId: readonly(wantedId),
    isFollowing: () => isAtEnd.value && !push.isOn() && !isInUse(),
    shown,
    update,
    showEnd,
    showRow,
    pushedUp,
  };
}

/**
 * The time after a turn of the wheel, a key or a click on the scroll bar in which the view moves because of it. A busy
 * page hears only with its next frame how far the view has moved meanwhile.
 */
function usePush() {
  let isOn = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let frame = 0;
  function end(): void {
    isOn = false;
    clearTimeout(timer);
    cancelAnimationFrame(frame);
  }
  function begin(): void {
    end();
    isOn = true;
    timer = setTimeout(() => {
      frame = requestAnimationFrame(end);
    }, PUSH_LASTS_MS);
  }
  onScopeDispose(end);
  return { begin, end, isOn: () => isOn };
}

/**
 * Answers whether the pointer holds something in the element, as its scroll bar. When the desktop takes the pointer over
 * for a menu or a drag, or the window is put away, the page never hears that the button is released.
 */
function useHeld(element: Ref<HTMLElement | null>, barPressed: () => void, released: () => void): () => boolean {
  let isHeld = false;
  const letGo = () => {
    isHeld = false;
    released();
  };
  const pressed = ({ target, button }: PointerEvent) => {
    isHeld = button === 0 && target instanceof Node && element.value?.contains(target) === true;
    if (isHeld && target === element.value) barPressed();
  };
  const moved = ({ buttons }: PointerEvent) => {
    if (isHeld && buttons === 0) letGo();
  };
  const ends = ["pointerup", "pointercancel", "dragstart"] as const;
  addEventListener("pointerdown", pressed, true);
  addEventListener("pointermove", moved, true);
  for (const end of ends) addEventListener(end, letGo, true);
  onScopeDispose(() => {
    removeEventListener("pointerdown", pressed, true);
    removeEventListener("pointermove", moved, true);
    for (const end of ends) removeEventListener(end, letGo, true);
  });
  return () => isHeld;
}

/**
 * Shortens a list that grows by thousands of messages to the newest ones. Older ones are loaded again when somebody
 * scrolls up. An open dialog can belong to one of the rows, and would close with it.
 */
export function useShortList(
  { shown, isFollowing }: Pick<Scroller, "shown" | "isFollowing">,
  rows: () => { length: number },
  keepNewest: (count: number) => void,
): void {
  watch(rows, ({ length }) => {
    const needed = Math.ceil(((shown()?.clientHeight ?? 0) + FETCH_WITHIN_PX) / LOWEST_ROW_PX);
    if (length > 2 * needed && isFollowing() && !topDialog()) keepNewest(needed);
  });
}
