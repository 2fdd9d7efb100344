import { inTime } from "../../common/inTime.ts";

/** A page that is given no turn to draw is not waited for any longer. */
const DRAWN_WITHIN_MS = 500;

/** Until what the page shows now is in the browser's hands: it gives the next turn only then. */
export async function painted(): Promise<void> {
  await inTime(new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))), DRAWN_WITHIN_MS);
}

/** To be called before the order for a new size: the page hears of that size only after the order is carried out. */
export async function pageResized(): Promise<void> {
  await inTime(new Promise((done) => addEventListener("resize", done, { once: true })), DRAWN_WITHIN_MS);
}
