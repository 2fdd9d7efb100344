import { nextTick, onScopeDispose } from "vue";
import { rowsInSight } from "./geometry.ts";
import type { PickedList, usePicking } from "./picking.ts";

interface Rows extends Pick<PickedList, "view" | "ids">, Pick<ReturnType<typeof usePicking>, "picked" | "pick"> {}

const STEPS: Record<string, -1 | 1> = { ArrowUp: -1, ArrowDown: 1 };
const STOPS = "a[href], button:not(:disabled), input, [tabindex]";

/**
 * Makes a list of messages a single stop for Tab, whatever buttons it contains. Arrow keys move from message to
 * message, and Tab from there to the buttons of that message.
 */
export function useRowKeys({ view, ids, picked, pick }: Rows): void {
  /** Only a visible row counts, because somebody may have scrolled on. */
  const pickedIn = (rows: readonly HTMLElement[]) => rows.findLast(({ id }) => picked.value.has(id));

  function pressed(event: KeyboardEvent): void {
    const list = view();
    if (!list?.checkVisibility() || event.ctrlKey || event.altKey || event.metaKey) return;
    if (event.key === "Tab") leadOn(event, list);
    else if (event.key in STEPS && !event.shiftKey && isForRows(event.target, list)) {
      step(event, list, STEPS[event.key]!);
    }
  }
  addEventListener("keydown", pressed, { capture: true });
  onScopeDispose(() => removeEventListener("keydown", pressed, { capture: true }));

  /** Goes to the next message. If the present one is higher than the view, the browser first scrolls to its end. */
  async function step(event: KeyboardEvent, list: HTMLElement, by: -1 | 1): Promise<void> {
    const area = list.getBoundingClientRect();
    const rows = rowsInSight(list);
    const last = rows.find((row) => row.contains(document.activeElement)) ?? pickedIn(rows);
    const box = last?.getBoundingClientRect();
    if (box && (by < 0 ? box.top < area.top - 1 : box.bottom > area.bottom + 1)) return;
    const first = rows.at(by < 0 ? -1 : 0)?.id ?? "";
    const next = idFrom(last ? ids().indexOf(last.id) + by : ids().indexOf(first), by);
    if (!next) return;
    event.preventDefault();
    pick(next);
    await nextTick();
    const row = document.getElementById(next);
    row?.scrollIntoView({ block: "nearest" });
    const target = row && !hasCard(row) ? stopsIn(row)[0] : list;
    target?.focus({ preventScroll: true });
  }

  /** Skips lines without a card or button. Rows that are not drawn count as having one. */
  function idFrom(first: number, by: -1 | 1): string | undefined {
    for (let at = first; at >= 0 && at < ids().length; at += by) {
      const id = ids()[at]!;
      const row = document.getElementById(id);
      if (!row || hasCard(row) || stopsIn(row).length > 0) return id;
    }
    return undefined;
  }

  function leadOn(event: KeyboardEvent, list: HTMLElement): void {
    const { activeElement: from } = document;
    const row = from === list ? pickedIn(rowsInSight(list)) : list.contains(from) && from?.closest("article");
    if (from instanceof HTMLElement && row) {
      const stops = [list, ...stopsIn(row)];
      const next = stops[stops.indexOf(from) + (event.shiftKey ? -1 : 1)];
      if (next) {
        event.preventDefault();
        next.focus();
        return;
      }
      list.focus({ preventScroll: true });
    }
    setAside(list);
  }
}

/** The longest time until the focus has moved, which takes longer when it passes the end of the page. */
const FOUND_WITHIN_MS = 200;

/** Makes all rows inert while the browser looks for the next element, so that Tab leaves the list. */
function setAside(list: HTMLElement): void {
  const groups = new Set(Array.from(list.getElementsByTagName("article"), (row) => row.parentElement!));
  const setInert = (inert: boolean) => {
    for (const group of groups) group.inert = inert;
  };
  const takeBack = () => {
    clearTimeout(latest);
    removeEventListener("focusin", takeBack);
    setInert(false);
  };
  setInert(true);
  addEventListener("focusin", takeBack);
  const latest = setTimeout(takeBack, FOUND_WITHIN_MS);
}

/** While there are check boxes, cards are inert and Tab stops at the boxes. */
const hasCard = (row: Element): boolean => row.querySelector("[data-card]:not([inert] *)") !== null;

const stopsIn = (row: Element): HTMLElement[] =>
  [...row.querySelectorAll<HTMLElement>(STOPS)].filter(
    (stop) => stop.tabIndex >= 0 && !stop.closest("[inert]") && stop.checkVisibility(),
  );

const isForRows = (target: EventTarget | null, list: HTMLElement): boolean =>
  target === list ||
  (target instanceof Element && list.contains(target) && target.matches("article :is(a, button, [type=checkbox])"));
