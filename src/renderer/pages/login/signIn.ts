import type { Router } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { LoginCorpRecord, LoginResult } from "../../../bridge/signIn.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { Obstacle } from "../../../common/codes/signIn.ts";
import { dialogBox } from "../../components/dialogWindow/dialogBox.ts";
import { openWebPage } from "../../lib/help.ts";
import { inTime } from "../../lib/inTime.ts";
import { goToStep, toDeviceCheck } from "../../lib/signInSteps.ts";
import { t } from "../../lib/translator.ts";
import { isSkipedBind } from "../../lib/userSettingService.ts";
import { verifyHint } from "../../lib/verifyHelper.ts";
import { useUser } from "../../store/modules/User.ts";
import { formWork } from "./formWork.ts";
import { lastLoginType } from "./lastLoginType.ts";
import type { LoginState } from "./loginState.ts";

type SignInAnswer = NativeResult<LoginResult | undefined>;

/** Every way to sign in, and where each answer leads. `showForms`: in the place of a session that does not go on. */
export function createSignIn(page: LoginState, router: Router, showForms: () => void) {
  const user = useUser();
  const { sendCode, enter } = formWork(page, router);
  let attempts = 0;

  /** Slow servers leave the form to its person. Their answer still counts, unless another attempt was made meanwhile. */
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
    user.setTempLoginAccount({ loginType: "phoneLogin", userName: phone });
    const proof = { getCodeAlias: phone, phoneInternationCode: nation, code };
    const proven = await attempt(request("profile/loginByDynamicVerifyCode", proof));
    if (!proven) return;
    if (proven.code !== 0) return fail(proven, t("验证失败"));

    const found = await attempt(request("profile/SidGetCorpList"));
    if (!found) return;
    page.isLogining = false;
    if (found.code !== 0) {
      page.errMsg = found.message || t("获取企业列表失败");
      return;
    }
    const { corpanyList } = found.data;
    if (corpanyList.length === 1) return LoginCorp(corpanyList[0]!);
    page.phoneInfo.code = ""; // used up
    page.corpList = corpanyList;
    page.type = "corpList";
  }

  async function LoginCorp(corp: LoginCorpRecord): Promise<void> {
    if (page.isLogining) return;
    const answer = await attempt(request("profile/SidLoginByCorp", { corpany: corp }));
    await handleResp(answer, corp, t("登录失败"));
  }

  /** With what an identity provider has handed back. Its web apps get its cookies, whatever the engine says. */
  async function doLoginCode({ code = "", cookies }: { code?: string; cookies?: unknown[] }): Promise<void> {
    if (page.isLogining) return;
    user.setTempLoginAccount({ loginType: "thirdLogin", userName: page.phoneInfo.phone });
    await handleResp(await attempt(request("profile/login", { loginType: "third_app_auth_code", code })));
    if (cookies) await ipcInvoke("invoke_session_manager", { injectCookies: [cookies] });
  }

  /** Goes on with the session from before. Refused: the forms come instead, and say why only where it is the network. */
  async function autoLogin(): Promise<void> {
    const answer = await attempt(request("profile/login", { loginType: "auto" }), showForms);
    if (answer?.code === 0) return handleResp(answer);
    if (page.type !== "autoLogin") return; // its person has gone on to the forms
    page.isLogining = false;
    if (answer?.code === UNREACHABLE) page.errMsg = t("网络错误，请稍后再试");
    showForms();
  }

  async function handleResp(answer: SignInAnswer | undefined, corp?: LoginCorpRecord, failure?: string): Promise<void> {
    if (!answer) return;
    const { code, data = {} } = answer;
    if (code !== 0) return fail(answer, failure, corp);

    if (data.isUnlockResetPasswordKey) {
      const message = t("当前帐号登录重试次数过多，已被锁定，请先设置新密码，解锁帐号后使用。");
      const options = { title: t("提示"), message, buttons: [t("确定")] };
      return dialogBox.show(options, () => changePassOrFirst(answer, corp));
    }
    const bindsFirst = !corp && data.isNeedBindMobile && !(await isSkipedBind(data.loginUserId));
    if (data.isNeedChangePassword || bindsFirst) return changePassOrFirst(answer, corp);
    await afterLoginSuccess(corp?.userId ?? data.loginUserId);
  }

  async function fail(answer: SignInAnswer, failure?: string, corp?: LoginCorpRecord): Promise<void> {
    page.isLogining = false;
    await handleErr(answer, failure ?? t("帐号或密码不正确，请重新输入"), corp);
  }

  async function handleErr(answer: SignInAnswer, failure: string, corp?: LoginCorpRecord): Promise<void> {
    const { code, message } = answer;
    const data = answer.data ?? {};
    switch (code) {
      case UNREACHABLE:
        page.errMsg = t("服务器连接失败，请重试");
        return;
      case Obstacle.disabled:
        page.errMsg = t("帐号已禁用。如有疑问，请联系管理员。");
        return;
      case Obstacle.expired:
        return toModifyPassword(t("当前密码已过期，请修改密码"));
      case Obstacle.reset: {
        const isOthersPassword = (user.adminLoginConfig.curAuthType ?? 0) > 0;
        if (lastLoginType()?.lasttype?.dynamicVerifyCode && isOthersPassword) return smsLoginVerifyPwd(corp);
        return changePassOrFirst(answer, corp);
      }
      case Obstacle.tooOld:
        return handleOnVersionLimit(data);
      case 142:
      case 143:
        if (corp) await goToStep(router, "loginEquip", { type: "pass", name: corp.staffUserName, corp });
        return;
      case Obstacle.weak:
        return changePassOrFirst(answer, corp);
      case Obstacle.newDeviceWithPhone:
      case Obstacle.newDeviceWithMail:
      case Obstacle.newDevice:
        return toDeviceCheck(router, data);
      case Obstacle.deviceLocked:
        return goToStep(router, "verifyResult", { type: "fail" });
      case Obstacle.binding:
        return goToStep(router, "modify", { type: "verifyMobile", user: data, code });
      default:
        page.errMsg = data.message || message || failure;
    }
  }

  function toModifyPassword(message: string): void {
    const options = { message, buttons: [t("取消"), t("重置密码")] };
    dialogBox.show({ ...options, type: "warning" }, (result) => {
      if ("index" in result && result.index === 1) {
        goToStep(router, "modify", { type: "modifyPassword", pass: page.password });
      }
    });
  }

  function handleOnVersionLimit({ title, content, message, url }: LoginResult): void {
    const text = content || message || t("需要立即更新版本");
    dialogBox.show({ title, message: text, buttons: [t("取消"), t("立即更新")] }, (result) => {
      if ("index" in result && result.index === 1) openWebPage(url);
    });
  }

  /** A password that another system keeps cannot be set anew here: it has to be known. */
  async function changePassOrFirst({ code, data = {} }: SignInAnswer, corp?: LoginCorpRecord): Promise<void> {
    const { isOpenAdAuth, isOpenHttpAuth } = user.adminLoginConfig;
    const isByPhone = page.type === "phoneLogin" || page.type === "corpList";
    page.isLogining = false;
    if ((isOpenAdAuth || isOpenHttpAuth) && isByPhone) return smsLoginVerifyPwd(corp);

    const { isNeedChangePassword, isUnlockResetPasswordKey: isUnlockReset = false, isNeedBindMobile } = data;
    const bindsOnly = code === 0 && !isNeedChangePassword && !isUnlockReset && isNeedBindMobile;
    await goToStep(router, "modify", {
      type: bindsOnly ? "verifyMobile" : "resetPassword",
      pass: isUnlockReset || isByPhone ? null : page.password,
      corp: corp ?? null,
      user: data,
      code,
      isUnlockReset,
    });
  }

  function smsLoginVerifyPwd(corp?: LoginCorpRecord): Promise<void> {
    return goToStep(router, "verifyInfo", { type: "account", corp, sms3rdLogin: true });
  }

  async function afterLoginSuccess(userId: UserId | undefined): Promise<void> {
    if (await enter(userId)) return;
    if (page.type === "corpList") page.type = "phoneLogin";
    if (page.type === "autoLogin") showForms();
  }

  return { doLogin, doSendCode, doPhoneLogin, LoginCorp, doLoginCode, autoLogin };
}
