import { onScopeDispose } from "vue";
import { Event } from "../../../../lib/event.ts";
import type { Member } from "./barRows.ts";

const RESTS_AFTER_MS = 350;
const SETTLED_AFTER_MS = 500;
const LEFT_FOR_MS = 1000;

/** Opens the card of the person below a resting pointer, but not while the list is scrolling. */
export function useRestingCard(
  personAt: (target: EventTarget | null) => Member | undefined,
  show: (event: MouseEvent, person: Member) => void,
) {
  let pointed: { event: MouseEvent; person: Member } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Until this time no card opens. Measured by the page's clock. */
  let quietUntil = 0;

  function moved(event: MouseEvent): void {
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

  /** After scrolling, the browser reports the row below a resting pointer as newly entered. */
  const scrolled = () => keepQuiet(SETTLED_AFTER_MS);

  addEventListener("resize", left);
  onScopeDispose(() => {
    removeEventListener("resize", left);
    clearTimeout(timer);
  });

  return { moved, left, scrolled, keepQuiet };
}
