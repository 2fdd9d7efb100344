import { onScopeDispose, shallowRef } from "vue";
import type { CoveringPart } from "../../../bridge/webView.ts";

/** Elements that can lie above a foreign page. The page is always on top, so these areas are cut out of it. */
const COVERING = "dialog[open], :popover-open:not([role=status]), [role=status] > *, [data-covers-pages]";

export interface Covering {
  parts: CoveringPart[];
  /** One of the elements is a modal dialog. */
  isModal: boolean;
}

/** The covering elements of this page, updated when they open, close or change their size. */
export function useCovering() {
  const covering = shallowRef<Covering>({ parts: [], isModal: false });
  const sizes = new ResizeObserver(read);
  const changes = new MutationObserver(follow);
  const moves = ["toggle", "transitionend", "animationend"] as const;
  let followed = new Set<Element>();

  function follow() {
    const found = new Set(document.querySelectorAll(COVERING));
    for (const element of found) if (!followed.has(element)) sizes.observe(element);
    for (const element of followed) if (!found.has(element)) sizes.unobserve(element);
    followed = found;
    read();
  }

  function read() {
    const parts = [...followed].map(partOf).filter(({ width, height }) => width > 0 && height > 0);
    const isModal = document.querySelector("dialog:modal") !== null;
    if (parts.length > 0 || covering.value.parts.length > 0 || isModal !== covering.value.isModal)
      covering.value = { parts, isModal };
  }

  changes.observe(document.body, { childList: true, subtree: true, attributeFilter: ["open", "style", "class"] });
  for (const name of moves) document.addEventListener(name, follow, { capture: true });
  follow();
  onScopeDispose(() => {
    changes.disconnect();
    sizes.disconnect();
    for (const name of moves) document.removeEventListener(name, follow, { capture: true });
  });
  return covering;
}

/** The border around an element. */
const LINE = 1;

function partOf(element: Element): CoveringPart {
  const { x, y, width, height } = element.getBoundingClientRect();
  const { visibility, borderTopLeftRadius } = getComputedStyle(element);
  if (visibility === "hidden") return { x, y, width: 0, height: 0, corner: 0 };
  const isClear = element.getAttribute("data-covers-pages") === "clear";
  const corner = Number.parseFloat(borderTopLeftRadius) || 0;
  if (width === 0 || !element.matches("dialog, [popover]")) return { x, y, width, height, corner, isClear };
  return { x: x - LINE, y: y - LINE, width: width + 2 * LINE, height: height + 2 * LINE, corner: corner + LINE };
}
