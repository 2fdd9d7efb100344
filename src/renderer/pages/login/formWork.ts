import type { Router } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import { inTime } from "../../../common/inTime.ts";
import { error } from "../../lib/log.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";
import { countLimitCheck, updateVerifyCodeCount, verifyHint } from "../../lib/verifyHelper.ts";
import { enterHome } from "./enterHome.ts";

/** Common functions of all sign-in forms for requests to the engine. */
export function formWork(page: { isLogining: boolean; errMsg: string }, router: Router) {
  /** Blocks the form during a request. Answers nothing when the engine does not answer in time. */
  async function busy<Answer>(asked: Promise<Answer>): Promise<Answer | undefined> {
    page.errMsg = "";
    page.isLogining = true;
    const found = await inTime(asked);
    page.isLogining = false;
    if (!found) page.errMsg = t("服务器没有响应，请稍后重试");
    return found;
  }

  /** Requests a code. The number of codes a day is limited for each machine and each address. */
  async function sendCode(target: string, send: () => Promise<NativeResult>, failure = t("发送失败")): Promise<void> {
    page.errMsg = "";
    const limit = await countLimitCheck(target);
    if (limit.isOverLimit) {
      page.errMsg = t(verifyHint.overLimit);
      return;
    }
    const sending = send();
    await updateVerifyCodeCount(target, limit.count);
    const answer = await inTime(sending);
    if (!answer) page.errMsg = t("服务器没有响应，请稍后重试");
    else if (answer.code !== 0) page.errMsg = reasonOf(answer, failure);
  }

  /** Answers false when the person cannot enter; the form shows why. */
  async function enter(userId: UserId | undefined, isByPhone = false): Promise<boolean> {
    page.isLogining = true;
    if (userId && (await enterHome(router, userId, isByPhone).catch((cause) => error(`[enterHome] ${cause}`))))
      return true;
    request("profile/logout"); // otherwise colleagues would see the person as online
    page.isLogining = false;
    page.errMsg = t("无法读取你的资料，请重新登录");
    return false;
  }

  return { busy, sendCode, enter };
}
