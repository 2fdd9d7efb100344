import type { Router } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { LoginCorpRecord } from "../../../bridge/signIn.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { inTime } from "../../../common/inTime.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";
import { verifyHint } from "../../lib/verifyHelper.ts";
import { useUser } from "../../store/modules/User.ts";
import { formWork } from "./formWork.ts";
import type { LoginState } from "./loginState.ts";
import { signInOutcome } from "./signInOutcome.ts";

/** All ways to sign in. `showForms` is called when the last session cannot be continued. */
export function createSignIn(page: LoginState, router: Router, showForms: () => void) {
  const user = useUser();
  const { sendCode, enter } = formWork(page, router);
  const { handleResp, fail } = signInOutcome(page, { router, enter, showForms });
  let attempts = 0;

  /** If the server is slow, the form can be used again. A late answer still counts unless another attempt was made. */
  async function attempt<Answer>(answer: Promise<Answer>, onSlow?: () => void): Promise<Answer | undefined> {
    const number = ++attempts;
    page.isLogining = true;
    page.errMsg = "";
    if (!(await inTime(answer)) && number === attempts && page.isLogining) {
      page.isLogining = false;
      page.errMsg = t("服务器没有响应，请稍后重试");
      onSlow?.();
    }
    const late = await answer;
    return number === attempts ? late : undefined;
  }

  async function doLogin(account: string, password: string): Promise<void> {
    performance.mark("LP-start");
    if (page.isLogining) return;
    const answer = attempt(request("profile/login", { account, password }));
    user.setTempLoginAccount({ loginType: "accountLogin", userName: account });
    await handleResp(await answer);
  }

  function doSendCode({ nation, num }: { nation: string; num: string }): Promise<void> {
    const target = { phoneInternationCode: nation, getCodeAlias: num };
    return sendCode(num, () => request("profile/getDynamicVerifyCode", target), t(verifyHint.fetchFailed));
  }

  async function doPhoneLogin(): Promise<void> {
    if (page.isLogining) return;
    const { phone, code, nation } = page.phoneInfo;
    user.setTempLoginAccount({ loginType: "phoneLogin", userName: phone, nation });
    const proof = { getCodeAlias: phone, phoneInternationCode: nation, code };
    const proven = await attempt(request("profile/loginByDynamicVerifyCode", proof));
    if (!proven) return;
    if (proven.code !== 0) return fail(proven, t("验证失败"));
    user.destroyedVerifyPausedPayload(true); // the code was used: the next step may need another one at once

    const found = await attempt(request("profile/SidGetCorpList"));
    if (!found) return;
    page.isLogining = false;
    if (found.code !== 0) {
      page.errMsg = reasonOf(found, t("获取企业列表失败"));
      return;
    }
    const { corpanyList } = found.data;
    if (corpanyList.length === 1) return LoginCorp(corpanyList[0]!);
    page.phoneInfo.code = ""; // a code can only be used once
    page.corpList = corpanyList;
    page.type = "corpList";
  }

  async function LoginCorp(corp: LoginCorpRecord): Promise<void> {
    if (page.isLogining) return;
    const answer = await attempt(request("profile/SidLoginByCorp", { corpany: corp }));
    await handleResp(answer, corp, t("登录失败"));
  }

  /** Signs in with the code of an identity provider. Its web applications get its cookies in any case. */
  async function doLoginCode({ code = "", cookies }: { code?: string; cookies?: unknown[] }): Promise<void> {
    if (page.isLogining) return;
    const { phone, nation } = page.phoneInfo;
    user.setTempLoginAccount({ loginType: "thirdLogin", userName: phone, nation });
    await handleResp(await attempt(request("profile/login", { loginType: "third_app_auth_code", code })));
    if (cookies) await ipcInvoke("invoke_session_manager", { injectCookies: [cookies] });
  }

  /** Called when the engine has signed somebody in by itself. */
  const finishLogin = (loginUserId: UserId) => handleResp({ code: 0, data: { loginUserId } });

  /** Continues the last session. If that is refused, the forms are shown, with an error only for network problems. */
  async function autoLogin(): Promise<void> {
    const answer = await attempt(request("profile/login", { loginType: "auto" }), showForms);
    if (answer?.code === 0) return handleResp(answer);
    if (page.type !== "autoLogin") return; // the person has already opened the forms
    page.isLogining = false;
    if (answer?.code === UNREACHABLE) page.errMsg = t("网络错误，请稍后再试");
    showForms();
  }

  return { finishLogin, doLogin, doSendCode, doPhoneLogin, LoginCorp, doLoginCode, autoLogin };
}
