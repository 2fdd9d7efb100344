/*
 * Turns a click on a menu item into a page, a question to the application or a notice. A question
 * shows a waiting line until a message arrives in the conversation, the request is answered or the
 * scope ends, whichever is first. `stopWaiting` holds the end of the current question and also
 * blocks a second one. It has to be called within an effect scope.
 */
import { onScopeDispose } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import type { AppId, AppMenuItem } from "../../../../bridge/workbench.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { urlCheck } from "../../../../common/urlHelper.ts";
import { toast } from "../../../lib/appHelper.ts";
import { openBrowser } from "../../../lib/browserWindows.ts";
import { usePushes } from "../../../lib/listening.ts";
import { createLocalMsg } from "../../../lib/message/notices.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";

const ASKS_APP = 1;
const OPENS_PAGE = 2;
/**
 * Types 3 to 8 only give the notice about the phone; higher ones do nothing.
 */
const LAST_FOR_PHONES = 8;

/** Handles clicks on the items of an application's menu. */
export function useAnswer({ appId, conversationId }: { appId: AppId; conversationId: ConversationId }) {
  const store = useMessage();
  /** Removes the line that says that the application is working. */
  let stopWaiting: (() => void) | undefined;
  onScopeDispose(() => stopWaiting?.());

  /** Adds a line that exists in this page only. */
  function say(controlContent: string) {
    const line = createLocalMsg({ conversationId, contentType: ContentType.kContentTextControl, controlContent });
    const said = store.addLocalControlMessages([line]);
    // Removal waits until the line has been added, so a quick answer cannot delete it too early
    // and leave it standing.
    return () => said.then(() => store.DEL_MESSAGES([line.messageId]));
  }

  async function ask(key: string): Promise<void> {
    const takeBack = say(t("收取消息中..."));
    const stop = () => {
      if (stopWaiting === stop) stopWaiting = undefined;
      takeBack();
    };
    // Set before the first await, so that the next click already finds it.
    stopWaiting = stop;
    const answer = await requestInTime("workbench/reportAppEvent", { appId, eventType: ASKS_APP, key });
    if (answer.code !== 0) toast(reasonOf(answer, t("消息获取失败")));
    // If a message has ended this waiting, a later question may hold `stopWaiting` by now, and its
    // line must stay.
    if (stopWaiting === stop) stop();
  }

  usePushes(({ eventName, eventData }) => {
    if (eventName !== "message/receiveEnd") return;
    if (eventData.messages.some((message) => message.conversationId === conversationId)) stopWaiting?.();
  });

  return function choose({ type, url, key }: AppMenuItem): void {
    const isPage = type === OPENS_PAGE && url.includes("http") && urlCheck(url);
    // Comes first, so an address with zipapp opens whatever the type of the item.
    if (isPage || url.includes("zipapp")) openBrowser({ url, checkBrowserRoute: true });
    else if (type === ASKS_APP && !stopWaiting) ask(key);
    else if (type > OPENS_PAGE && type <= LAST_FOR_PHONES) say(t("请在手机端操作"));
  };
}
