/*
 * Reorders a list while one of its rows is dragged. Pointer events only record a position, and a
 * loop that runs once per frame scrolls the list and places the row, so both go on while the
 * pointer rests.
 */
import { onScopeDispose, type Ref, shallowRef } from "vue";

/** The distance from an edge at which the list scrolls. Further out it scrolls faster. */
const EDGE = 24;
const LEAST_STEP = 2;
const MOST_STEP = 24;

/** Sorts rows of equal height by dragging. The dragged row moves to its new place at once. */
export function useRowDrag<Row>(order: Ref<readonly Row[]>, rowHeight: number, ended: () => void) {
  const dragged = shallowRef<Row>();
  let before: readonly Row[] = [];
  let scroller: HTMLElement;
  let pointerY = 0;
  let frame = 0;

  // Puts the row at an index, limited to the list. A new array is set only if the place differs,
  // and the old one stays untouched, which is why cancelling can restore it.
  function moveTo(row: Row, at: number): void {
    const others = order.value.filter((one) => one !== row);
    const place = Math.max(0, Math.min(at, others.length));
    if (order.value[place] !== row) order.value = others.toSpliced(place, 0, row);
  }

  function start(event: PointerEvent, row: Row, list: HTMLElement): void {
    before = order.value;
    scroller = list;
    pointerY = event.clientY;
    (event.currentTarget as HTMLElement).setPointerCapture(event.pointerId); // the row may be scrolled out of sight
    dragged.value = row;
    frame = requestAnimationFrame(follow);
  }

  const move = ({ clientY }: PointerEvent) => {
    pointerY = clientY;
  };

  function follow(): void {
    if (!dragged.value) return;
    const { top, bottom } = scroller.getBoundingClientRect();
    // Negative above, positive below, 0 between. With the top at 100 and the pointer at 110 it is
    // -14, which scrolls up by 5.5 px in this frame.
    const beyond = Math.min(pointerY - top - EDGE, 0) || Math.max(pointerY - bottom + EDGE, 0);
    if (beyond) {
      const step = Math.min(LEAST_STEP + Math.abs(beyond) / 4, MOST_STEP);
      scroller.scrollTop += Math.sign(beyond) * step;
    }
    // A pointer outside the list counts as being on its nearest visible row.
    const seenY = Math.max(top, Math.min(pointerY, bottom - 1));
    moveTo(dragged.value, Math.floor((seenY - top + scroller.scrollTop) / rowHeight));
    frame = requestAnimationFrame(follow);
  }

  function drop(): void {
    if (!dragged.value) return;
    // Compared before stopping, which forgets the dragged row.
    const isMoved = before.indexOf(dragged.value) !== order.value.indexOf(dragged.value);
    stop();
    if (isMoved) ended();
  }

  function cancel(): void {
    if (dragged.value) order.value = before;
    stop();
  }

  function stop(): void {
    cancelAnimationFrame(frame);
    dragged.value = undefined;
  }

  onScopeDispose(stop);
  return { dragged, start, move, drop, cancel, moveTo };
}
