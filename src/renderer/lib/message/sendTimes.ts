import type { PageMessage } from "../../../bridge/pageMessage.ts";

type Sent = Pick<PageMessage, "sendTime">;

const SILENCE_S = 300;
const SOON_S = 60;

/** Also when the clock of whoever wrote was set back: the time above would be wrong for what follows. */
const isAfterPause = (sendTime: number, before: number) => Math.abs(sendTime - before) > SILENCE_S;

/**
 * Decides which messages of a page show their time: the first ones after a pause. `list` are the messages that the page
 * is added to.
 */
export function showTimeAfterPause(page: readonly Sent[], list: readonly Sent[], side: "top" | "bottom"): boolean[] {
  const [first, last] = [list[0], list.at(-1)];
  let before = page[0]?.sendTime ?? 0;
  return page.map(({ sendTime }, at) => {
    if (at === 0) return !first || !last || side === "top" || isAfterPause(sendTime, last.sendTime);
    if (!isAfterPause(sendTime, before)) return false;
    before = sendTime;
    // The first message of the list shows nearly the same time.
    const untilList = first ? first.sendTime - sendTime : -1;
    return untilList < 0 || untilList >= SOON_S;
  });
}
