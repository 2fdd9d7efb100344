import { setTimeout as sleep } from "node:timers/promises";
import type { DevTools } from "./devtools.ts";

const ANSWERS_WITHIN_MS = 500;
/** How often a page is asked that answers but is not told yet. */
const ASKED_AT_MOST = 20;

/**
 * To be called when the browser no longer draws a window, because it has been minimised. On a busy machine the page may
 * not know that yet. It can then wait for its latest picture to be drawn until the window is back, and tell of no message
 * and no call meanwhile. The browser draws that picture when the page has the focus for a moment, as far as it knows.
 */
export async function endStandstill(
  devtools: Pick<DevTools, "send">,
  session: string,
  isUndrawn: () => boolean,
): Promise<void> {
  for (let asked = 0; asked < ASKED_AT_MOST && isUndrawn(); asked++) {
    const question = devtools.send("Runtime.evaluate", { expression: "document.hidden" }, session);
    const answer = await Promise.race([question, sleep(ANSWERS_WITHIN_MS)]);
    if (answer?.result.value === true) return; // from here on the page waits for no picture
    if (answer) await sleep(ANSWERS_WITHIN_MS);
    else if (isUndrawn())
      for (const enabled of [true, false])
        await devtools.send("Emulation.setFocusEmulationEnabled", { enabled }, session);
  }
}
