import { onScopeDispose } from "vue";
import { ask } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";
import type { CallState } from "./callState.ts";
import { createPostponed } from "./postponed.ts";

const WEAK_AFTER_MS = 5000;
const GIVEN_UP_AFTER_MS = 20_000;

/** Ends the call when the network does not come back within some time. */
export function watchNetwork(call: CallState, end: () => void): void {
  const next = createPostponed();
  const offline = () =>
    next.in(WEAK_AFTER_MS, () => {
      call.offlineFlag = true;
      next.in(GIVEN_UP_AFTER_MS, giveUp);
    });
  const online = () => {
    next.drop();
    call.offlineFlag = false;
  };
  async function giveUp() {
    await ask({ type: "warning", message: t("网络异常，链接中断"), buttons: [t("确定")], showMask: false });
    end();
  }

  addEventListener("offline", offline);
  addEventListener("online", online);
  onScopeDispose(() => {
    next.drop();
    removeEventListener("offline", offline);
    removeEventListener("online", online);
  });
}
