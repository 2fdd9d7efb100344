import { onScopeDispose } from "vue";
import type { Point } from "../../../../../bridge/geometry.ts";
import { Event } from "../../../../lib/event.ts";
import type { Member } from "./barRows.ts";

const RESTS_AFTER_MS = 350;
const SETTLED_AFTER_MS = 500;
const LEFT_FOR_MS = 1000;
/** A hand that goes from the mouse to the keyboard moves the pointer no further. */
const LET_GO_PX = 4;

/** Opens the card of the person below a resting pointer, but not while the list is scrolling. */
export function useRestingCard(
  personAt: (target: EventTarget | null) => Member | undefined,
  show: (event: MouseEvent, person: Member) => void,
) {
  let pointed: { event: MouseEvent; person: Member } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Until this time no card opens. Measured by the page's clock. */
  let quietUntil = 0;
  /** Whether the pointer has not moved since a menu has closed above it. */
  let isLeftByMenu = false;
  let restsAt: Point | undefined;

  function hasOnlyBeenLeft({ screenX: x, screenY: y }: MouseEvent): boolean {
    restsAt ??= { x, y };
    isLeftByMenu &&= Math.hypot(x - restsAt.x, y - restsAt.y) <= LET_GO_PX;
    return isLeftByMenu;
  }

  function moved(event: MouseEvent): void {
    if (isLeftByMenu && hasOnlyBeenLeft(event)) return;
    const person = personAt(event.target);
    if (person?.userId === pointed?.person.userId) return;
    left();
    pointed = person && { event, person };
    if (person) wait();
  }

  function wait(): void {
    const rest = Math.max(quietUntil - performance.now(), 0) + RESTS_AFTER_MS;
    timer = setTimeout(() => pointed && show(pointed.event, pointed.person), rest);
  }

  function left(): void {
    clearTimeout(timer);
    if (pointed) Event.$emit("closeProfileWin", { timeout: LEFT_FOR_MS });
    pointed = undefined;
  }

  function keepQuiet(forMs: number): void {
    quietUntil = performance.now() + forMs;
    left();
  }

  /** Whoever has chosen something in a menu may go on by keys, while the pointer rests on another row. */
  function menuClosed(): void {
    clearTimeout(timer);
    pointed = undefined;
    isLeftByMenu = true;
    restsAt = undefined;
  }

  /** After scrolling, the browser reports the row below a resting pointer as newly entered. */
  const scrolled = () => keepQuiet(SETTLED_AFTER_MS);

  addEventListener("resize", left);
  onScopeDispose(() => {
    removeEventListener("resize", left);
    clearTimeout(timer);
  });

  return { moved, left, scrolled, keepQuiet, menuClosed };
}
