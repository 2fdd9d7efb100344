import { computed, onScopeDispose, shallowRef } from "vue";
import { rowsInSight } from "./geometry.ts";

/** The pointer may move this far during a click. */
const DRAG_PX = 5;

export interface PickedList {
  view: () => HTMLElement | null;
  /** The ids of all rows in their order, including those that are not drawn. */
  ids: () => readonly string[];
  /** True while check boxes are shown: a click anywhere on a message ticks it, and text cannot be selected. */
  isTicking?: () => boolean;
  /** Called with messages that were picked by dragging or with Shift, but not by a click alone. */
  chosen?: (ids: readonly string[]) => void;
}

/** A height in the list, given by the next rows that reach below and above it. Undefined at an end of the list. */
type Level = Record<"below" | "above", string | undefined>;

/**
 * Picks messages with the pointer, which highlights them. A click picks one, and with Shift all from there to the next
 * one. Dragging from an empty place picks all that the pointer passes, also while the wheel scrolls. Messages that come
 * or go later do not change the choice.
 */
export function usePicking({ view, ids, isTicking = () => false, chosen = () => {} }: PickedList) {
  const picked = shallowRef<readonly string[]>([]);
  /** The message from which a click with Shift picks. */
  let anchor: string | undefined;
  let start: (Level & { x: number; y: number }) | undefined;
  let pointer = { clientX: 0, clientY: 0 };
  let isDrawing = false;

  function rowOf({ target }: MouseEvent): Element | undefined {
    const part = target instanceof Element ? target.closest(isTicking() ? "article" : "[data-card]") : null;
    return part?.closest("article") ?? undefined;
  }

  function levelAt(y: number): Level | undefined {
    const element = view();
    const rows = element ? rowsInSight(element) : [];
    if (rows.length === 0) return undefined;
    const boxOf = (row: Element) => (row.querySelector("[data-card]") ?? row).getBoundingClientRect();
    const all = ids();
    return {
      below: rows.find((row) => boxOf(row).bottom > y)?.id ?? all[all.indexOf(rows.at(-1)!.id) + 1],
      above: rows.findLast((row) => boxOf(row).top < y)?.id ?? all[all.indexOf(rows[0]!.id) - 1],
    };
  }

  function between(one: Level, other: Level): string[] {
    const all = ids();
    const placeOf = (id: string | undefined, end: number) => (id && all.includes(id) ? all.indexOf(id) : end);
    const first = Math.min(placeOf(one.below, all.length), placeOf(other.below, all.length));
    const last = Math.max(placeOf(one.above, -1), placeOf(other.above, -1));
    return all.slice(first, last + 1);
  }

  function draw(): void {
    const box = view()?.getBoundingClientRect();
    if (!start || !box) return;
    const now = levelAt(Math.min(Math.max(pointer.clientY, box.top), box.bottom - 1));
    if (now) picked.value = between(start, now);
  }

  function moved(event: MouseEvent): void {
    // The button was released outside the window.
    if (!start || !(event.buttons & 1)) {
      end();
      return;
    }
    pointer = event;
    if (!isDrawing) {
      const distance = Math.max(Math.abs(event.clientX - start.x), Math.abs(event.clientY - start.y));
      if (distance < DRAG_PX) return;
      isDrawing = true;
      anchor = undefined;
      getSelection()?.removeAllRanges();
    }
    draw();
  }

  const scrolled = () => isDrawing && draw();

  function released(): void {
    const hasDrawn = isDrawing;
    end();
    if (!hasDrawn) return;
    // The browser sends a click after the release, which must not pick anything.
    document.addEventListener("click", swallow, { capture: true, once: true });
    setTimeout(() => document.removeEventListener("click", swallow, { capture: true }));
    chosen(picked.value);
  }

  function end(): void {
    start = undefined;
    isDrawing = false;
    document.removeEventListener("mousemove", moved);
    document.removeEventListener("mouseup", released);
    document.removeEventListener("scroll", scrolled, { capture: true });
  }
  onScopeDispose(end);

  function pressed(event: MouseEvent): void {
    const element = view();
    if (event.button !== 0 || !element || !(event.target instanceof Element)) return;
    if (event.shiftKey && rowOf(event)) {
      // The browser would select the text in between.
      if (anchor || picked.value.length > 0) event.preventDefault();
      return;
    }
    const { left, top } = element.getBoundingClientRect();
    const isOnScrollBar = event.clientX - left >= element.clientWidth || event.clientY - top >= element.clientHeight;
    if (isOnScrollBar || (!isTicking() && event.target.closest("[data-card], a, button"))) return;
    const level = levelAt(event.clientY);
    if (!level) return;
    if (!isTicking()) {
      // Otherwise the browser would select the text while dragging.
      event.preventDefault();
      getSelection()?.removeAllRanges();
      element.focus({ preventScroll: true, focusVisible: false });
    }
    start = { ...level, x: event.clientX, y: event.clientY };
    document.addEventListener("mousemove", moved);
    document.addEventListener("mouseup", released);
    document.addEventListener("scroll", scrolled, { capture: true, passive: true });
  }

  function clicked(event: MouseEvent): void {
    const id = getSelection()?.isCollapsed === false ? undefined : rowOf(event)?.id;
    if (id && anchor && event.shiftKey) {
      picked.value = between({ below: anchor, above: anchor }, { below: id, above: id });
      if (isTicking()) event.preventDefault();
      // Deferred, because `preventDefault` first resets the clicked check box.
      setTimeout(() => chosen(picked.value));
      return;
    }
    anchor = id;
    // After a band, this click only says where the next range begins.
    if (id && event.shiftKey && picked.value.length > 0) return;
    picked.value = id && !isTicking() ? [id] : [];
  }

  /**
   * A menu on one of several picked messages is for all of them. On another message it is for that one, which is picked
   * then.
   */
  function pointed(event: MouseEvent): void {
    const id = rowOf(event)?.id;
    if (!id || isTicking() || picked.value.includes(id)) return;
    pick(id);
  }

  /** Picks one message, after a jump or by a key. */
  function pick(id: string): void {
    anchor = id;
    picked.value = [id];
  }

  /** Called when the picked messages have been ticked. Shift goes on from the same message. */
  function handOver(): void {
    end();
    picked.value = [];
  }

  function clear(): void {
    handOver();
    anchor = undefined;
  }

  return {
    picked: computed(() => new Set(picked.value)),
    lastPicked: computed(() => picked.value.at(-1)),
    pressed,
    clicked,
    pointed,
    pick,
    handOver,
    clear,
  };
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
