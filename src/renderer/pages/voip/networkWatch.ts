import { onScopeDispose } from "vue";
import { appHelper } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";
import type { CallState } from "./callState.ts";
import { createPostponed } from "./postponed.ts";

const WEAK_AFTER_MS = 5000;
const GIVEN_UP_AFTER_MS = 20_000;

/** Ends the call when the network does not come back within some time, unless the call goes on without it. */
export function watchNetwork(call: CallState, end: () => void): void {
  const next = createPostponed();
  let isBack = new AbortController();
  const offline = () =>
    next.in(WEAK_AFTER_MS, () => {
      call.offlineFlag = true;
      next.in(GIVEN_UP_AFTER_MS, giveUp);
    });
  const online = () => {
    next.drop();
    isBack.abort();
    isBack = new AbortController();
    call.offlineFlag = false;
  };
  async function giveUp() {
    // People on one machine reach each other, and their organisation, without any network.
    if (!useUser().isNetWorkUnavailable) return next.in(GIVEN_UP_AFTER_MS, giveUp);
    const message = t("网络异常，链接中断");
    const lost = { type: "warning", message, buttons: [t("确定")], needPromise: true, isExpected: false } as const;
    await appHelper.getContext().$dialog.show(lost, undefined, undefined, isBack.signal);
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
