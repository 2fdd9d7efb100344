import { setTimeout as sleep } from "node:timers/promises";
import type { DevTools } from "../devtools.ts";
import type { PageWindow } from "./pageWindows.ts";
import { tell, type View, views } from "./views.ts";

/** How long the person waits for a page after a click before they are asked what to do. */
const ASKS_AFTER_MS = 10_000;
const HEARD_WITHIN_MS = 500;
/** How long a page that is no longer seen may go on without an answer. */
const CLOSED_WITHIN_MS = 5000;
const ANSWERS_WITHIN_MS = 1000;

/**
 * Finds pages whose scripts no longer answer, and ends their processes. Without that, a closed page whose site has a
 * service worker would go on, and the site would not open again.
 */
export function followHanging(devtools: DevTools, viewOf: (session: string | undefined) => View | undefined) {
  /** Pages with an open message box or print dialog. They and their openers only wait for the person. */
  const waiting = new WeakSet<PageWindow>();
  /** When the person last answered one of these. */
  let lastAnswer = Number.NEGATIVE_INFINITY;
  const isAnybodyWaiting = () => [...views.values()].some(({ page }) => page && waiting.has(page));
  const setWaiting = (view: View | undefined, isWaiting: boolean) => {
    if (!view?.page) return;
    if (isWaiting) waiting.add(view.page);
    else if (waiting.delete(view.page)) lastAnswer = performance.now();
  };
  devtools.on("Page.javascriptDialogOpening", (_, session) => setWaiting(viewOf(session), true));
  devtools.on("Page.javascriptDialogClosed", (_, session) => setWaiting(viewOf(session), false));

  /** Questions that a page has not answered yet. */
  const open = new WeakMap<PageWindow, Promise<boolean>>();

  async function answers({ page, isLeaving }: View, withinMs: number): Promise<boolean> {
    if (!page) return true;
    let asked = open.get(page);
    // The browser passes no question on until the site has sent the next document, however long that takes.
    if (!asked && isLeaving) return true;
    if (!asked) {
      const isDone = () => open.delete(page); // also when the page has gone
      asked = devtools.send("Runtime.evaluate", { expression: "0" }, page.session).then(isDone, isDone);
      open.set(page, asked);
    }
    return Promise.race([asked, sleep(withinMs, false)]);
  }

  const end = ({ page }: View) => devtools.send("Page.crash", {}, page?.session).catch(() => {}); // it has gone
  const checked = new Set<View>();

  return {
    setWaiting,
    /** To be called when the person has clicked in the page, or before it is loaded again. */
    async check(view: View, { isClicked }: { isClicked: boolean }): Promise<void> {
      if (checked.has(view)) return;
      checked.add(view);
      if (isClicked) await sleep(HEARD_WITHIN_MS); // what the page does after the click may be what takes so long
      let hangs = false;
      while (!hangs && !(await answers(view, ASKS_AFTER_MS))) {
        // The time that the person takes over a message box does not count.
        hangs = !isAnybodyWaiting() && performance.now() - lastAnswer >= ASKS_AFTER_MS;
      }
      checked.delete(view);
      if (hangs) tell(view, "hangs");
    },
    /** Ends the page, unless it answers again. */
    async end(view: View): Promise<void> {
      if (!(await answers(view, ANSWERS_WITHIN_MS))) end(view);
    },
    /**
     * To be called before a page is closed that nobody sees any more. Pages that hang too may share its process and
     * still come back, so it only ends if all others answer.
     */
    async endClosed(view: View): Promise<void> {
      const hasWaited = view.page !== undefined && waiting.has(view.page);
      if (hasWaited || isAnybodyWaiting() || (await answers(view, CLOSED_WITHIN_MS))) return;
      const others = await Promise.all([...views.values()].map((other) => answers(other, ANSWERS_WITHIN_MS)));
      if (others.every(Boolean)) end(view);
    },
  };
}
