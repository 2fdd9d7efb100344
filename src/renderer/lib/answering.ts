import { type ShallowRef, shallowRef } from "vue";
import { ipcSendMsgByWinId } from "../../bridge/pageHelpers.ts";
import type { WindowParams } from "../../bridge/windowParams.ts";
import { useWindowNews } from "./listening.ts";

type Selector = "chatSelector" | "miniChatSelector" | "screenSelect";

/**
 * For the page of a window in which people choose something for another window. Each request gets one answer: a new
 * request cancels the earlier one. When the window is closed without an answer, the host tells the one who waits.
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
