import { onScopeDispose } from "vue";
import { Event } from "../../../../lib/event.ts";
import type { Member } from "./barRows.ts";

const RESTS_AFTER_MS = 350;
const SETTLED_AFTER_MS = 500;
const LEFT_FOR_MS = 1000;

/** Shows whom the pointer rests on. Not while the list moves below it. */
export function useRestingCard(
  personAt: (target: EventTarget | null) => Member | undefined,
  show: (event: MouseEvent, person: Member) => void,
) {
  let pointed: { event: MouseEvent; person: Member } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** On the page's clock. */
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

  /** The browser tells of the row that has come to lie below a resting pointer. */
  const scrolled = () => keepQuiet(SETTLED_AFTER_MS);

  addEventListener("resize", left);
  onScopeDispose(() => {
    removeEventListener("resize", left);
    clearTimeout(timer);
  });

  return { moved, left, scrolled, keepQuiet };
}
