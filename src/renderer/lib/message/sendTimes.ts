import type { PageMessage } from "../../../bridge/pageMessage.ts";

type Sent = Pick<PageMessage, "sendTime">;

const SILENCE_S = 300;
const SOON_S = 60;

/** Which messages of a page show when they were sent: the first ones after a silence. The list is what they join. */
export function followSilence(page: readonly Sent[], list: readonly Sent[], side: "top" | "bottom"): boolean[] {
  const [first, last] = [list[0], list.at(-1)];
  let before = page[0]?.sendTime ?? 0;
  return page.map(({ sendTime }, at) => {
    if (at === 0) return !first || !last || side === "top" || sendTime - last.sendTime > SILENCE_S;
    if (sendTime - before <= SILENCE_S) return false;
    before = sendTime;
    // The list's own first message shows nearly the same time.
    const untilList = first ? first.sendTime - sendTime : -1;
    return untilList < 0 || untilList >= SOON_S;
  });
}
