import { inTime } from "../../common/inTime.ts";

/** The longest wait for a page that gets no turn to draw. */
const DRAWN_WITHIN_MS = 500;

/** Resolves when the browser has got everything that the page shows now. It begins the second frame only after that. */
export async function painted(): Promise<void> {
  await inTime(new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))), DRAWN_WITHIN_MS);
}

/** Has to be called before the size is changed, because the page is told of the new size only after that. */
export async function pageResized(): Promise<void> {
  await inTime(new Promise((done) => addEventListener("resize", done, { once: true })), DRAWN_WITHIN_MS);
}
