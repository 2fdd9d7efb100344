import { type ShallowRef, shallowRef } from "vue";
import { ipcSendMsgByWinId } from "../../bridge/pageHelpers.ts";
import type { WindowParams } from "../../bridge/windowParams.ts";
import { useWindowNews } from "./listening.ts";

type Selector = "chatSelector" | "miniChatSelector" | "screenSelect";

/**
 * For the page of a window in which others have something chosen. Each asker gets one answer: an earlier one gives way
 * to the next, and when the window only closes, the host tells whoever still waits.
 */
export function useAnswering<Route extends Selector>(
  route: Route,
  params: WindowParams[Route],
): { asked: ShallowRef<WindowParams[Route]>; answer(chosen: unknown): Promise<void> } {
  const asked = shallowRef(params) as ShallowRef<WindowParams[Route]>;
  useWindowNews(route, (news) => {
    const earlier = asked.value;
    asked.value = news as WindowParams[Route];
    if (asked.value.cbChannel !== earlier.cbChannel) answer(earlier, null);
  });

  async function answer({ winId, cbChannel, callbackParams }: WindowParams[Selector], data: unknown): Promise<void> {
    if (winId && cbChannel) await ipcSendMsgByWinId(winId, cbChannel, { data, ...(!data && { callbackParams }) });
  }

  return { asked, answer: (chosen) => answer(asked.value, chosen) };
}
