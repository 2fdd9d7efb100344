/*
 * Turns the answer to a sign-in into what the person sees next: the home page, a further step, a
 * dialog or an error text in the form. Refusals go through fail to a switch on the code, while
 * accepted answers are first searched for a locked account, a password change or a missing phone
 * number. Both paths can end in changePassOrFirst, which picks the step from the same answer. The
 * page state is shared with the caller, so whoever ends an attempt here also has to release
 * isLogining.
 */
import type { Router } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import type { LoginCorpRecord, LoginResult } from "../../../bridge/signIn.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { Obstacle } from "../../../common/codes/signIn.ts";
import { dialogBox } from "../../components/dialogWindow/dialogBox.ts";
import { openWebPage } from "../../lib/help.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { goToStep, toDeviceCheck } from "../../lib/signInSteps.ts";
import { t } from "../../lib/translator.ts";
import { isSkipedBind } from "../../lib/userSettingService.ts";
import { useUser } from "../../store/modules/User.ts";
import type { formWork } from "./formWork.ts";
import { lastLoginType } from "./lastLoginType.ts";
import type { LoginState } from "./loginState.ts";

type SignInAnswer = NativeResult<LoginResult | undefined>;

interface Ways {
  router: Router;
  enter: ReturnType<typeof formWork>["enter"];
  showForms(): void;
}

/** Handles the answer to a sign-in: opens the frame or a further step, or shows the reason in the form. */
export function signInOutcome(page: LoginState, { router, enter, showForms }: Ways) {
  const user = useUser();

  async function handleResp(answer: SignInAnswer | undefined, corp?: LoginCorpRecord, failure?: string): Promise<void> {
    // There is no answer when a newer attempt has replaced this one. The page then belongs to the
    // newer attempt and must stay as it is.
    if (!answer) return;
    const { code, data = {} } = answer;
    if (code !== 0) return fail(answer, failure, corp);

    if (data.isUnlockResetPasswordKey) {
      const message = t("当前帐号登录重试次数过多，已被锁定，请先设置新密码，解锁帐号后使用。");
      const options = { title: t("提示"), message, buttons: [t("确定")] };
      return dialogBox.show(options, () => changePassOrFirst(answer, corp));
    }
    // The setting is only read when a number is really missing and no corp was chosen. With code
    // 0, no corp, isNeedBindMobile set and nothing skipped before, changePassOrFirst opens
    // "verifyMobile".
    const bindsFirst = !corp && data.isNeedBindMobile && !(await isSkipedBind(data.loginUserId));
    if (data.isNeedChangePassword || bindsFirst) return changePassOrFirst(answer, corp);
    await afterLoginSuccess(corp?.userId ?? data.loginUserId);
  }

  // Releases the form before the reason is shown, because the ways to sign in return at once while
  // isLogining is set. A caller without a text of its own gets the one about a wrong password.
  async function fail(answer: SignInAnswer, failure?: string, corp?: LoginCorpRecord): Promise<void> {
    page.isLogining = false;
    await handleErr(answer, failure ?? t("帐号或密码不正确，请重新输入"), corp);
  }

  async function handleErr(answer: SignInAnswer, failure: string, corp?: LoginCorpRecord): Promise<void> {
    const { code, data = {} } = answer;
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
        // A missing curAuthType counts as 0 and so not as a password of another system. Only if it
        // is above 0 and the last sign-in was by code does the person have to enter the current
        // password first.
        const isOthersPassword = (user.adminLoginConfig.curAuthType ?? 0) > 0;
        if (lastLoginType()?.lasttype?.dynamicVerifyCode && isOthersPassword) return smsLoginVerifyPwd(corp);
        return changePassOrFirst(answer, corp);
      }
      case Obstacle.tooOld:
        return handleOnVersionLimit(data);
      case Obstacle.passwordToo:
      case Obstacle.passwordAsWell:
        if (corp) await goToStep(router, "loginEquip", { type: "pass", name: corp.staffUserName, corp });
        return;
      case Obstacle.weak:
        return changePassOrFirst(answer, corp);
      case Obstacle.newDeviceWithPhone:
      case Obstacle.newDeviceWithMail:
      case Obstacle.newDevice:
        return toDeviceCheck(router, data);
      case Obstacle.deviceLocked:
        return goToStep(router, "verifyResult", { type: "fail", name: data.userName ?? "" });
      case Obstacle.binding:
        return goToStep(router, "modify", { type: "verifyMobile", user: data, code });
      default:
        page.errMsg = reasonOf(answer, failure);
    }
  }

  function toModifyPassword(message: string): void {
    const options = { message, buttons: [t("取消"), t("重置密码")] };
    dialogBox.show({ ...options, type: "warning" }, (result) => {
      // Only the second button leads on. The password typed in the form goes along, so that the
      // next form can fill it in as the old one.
      if ("index" in result && result.index === 1) {
        goToStep(router, "modify", { type: "modifyPassword", pass: page.password });
      }
    });
  }

  function handleOnVersionLimit({ title, content, message, url }: LoginResult): void {
    // An empty text counts as missing: with content "" and message "x" the dialog shows "x".
    const text = content || message || t("需要立即更新版本");
    dialogBox.show({ title, message: text, buttons: [t("取消"), t("立即更新")] }, (result) => {
      if ("index" in result && result.index === 1) openWebPage(url);
    });
  }

  /** A password of another system cannot be changed here, so the person has to enter the current one. */
  async function changePassOrFirst({ code, data = {} }: SignInAnswer, corp?: LoginCorpRecord): Promise<void> {
    const { isOpenAdAuth, isOpenHttpAuth } = user.adminLoginConfig;
    // The list of corps is reached after a sign-in by phone code, so in both views page.password
    // is not what the person has just proved.
    const isByCode = page.type === "phoneLogin" || page.type === "corpList";
    page.isLogining = false;
    if ((isOpenAdAuth || isOpenHttpAuth) && isByCode) return smsLoginVerifyPwd(corp);

    const { isNeedChangePassword, isUnlockResetPasswordKey: isUnlockReset = false, isNeedBindMobile } = data;
    // A phone number alone is asked for only after an accepted sign-in. Code 0 with just
    // isNeedBindMobile gives "verifyMobile"; if isNeedChangePassword is set as well, or the code
    // is not 0, it gives "resetPassword". A pass of null makes the next form send an empty old
    // password and ask the engine to ignore it.
    const bindsOnly = code === 0 && !isNeedChangePassword && !isUnlockReset && isNeedBindMobile;
    await goToStep(router, "modify", {
      type: bindsOnly ? "verifyMobile" : "resetPassword",
      pass: isUnlockReset || isByCode ? null : page.password,
      corp: corp ?? null,
      user: data,
      code,
      isUnlockReset,
    });
  }

  function smsLoginVerifyPwd(corp?: LoginCorpRecord): Promise<void> {
    return goToStep(router, "verifyInfo", { type: "account", corp, account: page.account, sms3rdLogin: true });
  }

  async function afterLoginSuccess(userId: UserId | undefined): Promise<void> {
    // If entering did not succeed, the page needs a usable form again: the list of corps goes back
    // to the phone form, and the view of the last session gives way to the forms.
    if (await enter(userId, page.type === "qrcodeLogin")) return;
    if (page.type === "corpList") page.type = "phoneLogin";
    if (page.type === "autoLogin") showForms();
  }

  return { handleResp, fail };
}
