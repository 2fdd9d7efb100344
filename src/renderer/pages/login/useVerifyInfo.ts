/*
 * Runs the identity check of a sign-in. What the previous step handed over decides the first view,
 * and the person then proves who they are by a code, by a colleague's number followed by a new
 * binding, or by a password. One reactive page object holds the state for all of these and is also
 * given to formWork. Codes and bindings end in finish, which enters or asks for a new password,
 * while refused answers go to handleError, which turns their code into a next step or a message.
 */
import { onMounted, reactive, watch } from "vue";
import { useRouter } from "vue-router";
import { request } from "../../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import type { LoginCorpRecord, LoginResult } from "../../../bridge/signIn.ts";
import { Obstacle } from "../../../common/codes/signIn.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { backToLogin, goToStep, takeStep } from "../../lib/signInSteps.ts";
import { t } from "../../lib/translator.ts";
import { isSkipedBind } from "../../lib/userSettingService.ts";
import { useUser } from "../../store/modules/User.ts";
import { type BoundKind, bind, sendBindingCode } from "./binding.ts";
import { formWork } from "./formWork.ts";

interface VerifyState {
  /** Verifies by a code, by a colleague's number with a new binding, or by the organisation's password. */
  view: "verify" | "verifyworkmate" | "bindnew" | "verifyAccount";
  kind: BoundKind;
  /** The known number and mail address, and new ones. */
  bound: Record<BoundKind, string>;
  /**
   * The phone starts empty, while the mail address is prefilled with the known one.
   */
  target: Record<BoundKind, string>;
  nation: string;
  checkCode: string;
  colleague: string;
  account: string;
  password: string;
  corp?: LoginCorpRecord;
  /** The person can use a colleague's number when the phone is lost. */
  canReplace: boolean;
  isLogining: boolean;
  errMsg: string;
}

/** Verifies the identity, on a new device or after a sign-in by phone alone. */
export function useVerifyInfo() {
  const router = useRouter();
  const given = takeStep("verifyInfo");
  const device = given?.type === "device" ? given.device : undefined;
  const isAfterPhone = given?.type === "account";
  const corp = given?.type === "account" ? given.corp : device && "corp" in device ? device.corp : undefined;
  // A device may lack the contact fields; they then become empty strings, and hasBound is false
  // when there is neither a number nor an address.
  const { phone = "", email: mail = "", nation = "" } = device && "phone" in device ? device : {};
  const hasBound = phone !== "" || mail !== "";

  // The password view takes precedence, then a code if something is bound, then a colleague's
  // number. Without a corp, a device that has just a mail address starts with view "verify" and
  // kind "mail"; one with neither starts with "verifyworkmate" and kind "phone".
  const page = reactive<VerifyState>({
    view: isAfterPhone || corp ? "verifyAccount" : hasBound ? "verify" : "verifyworkmate",
    kind: phone || !mail ? "phone" : "mail",
    bound: { phone, mail },
    target: { phone: "", mail },
    nation: nation || "86",
    checkCode: "",
    colleague: "",
    account: corp?.staffUserAccount || corp?.staffUserName || (given?.type === "account" ? given.account : ""),
    password: "",
    corp,
    canReplace: false,
    isLogining: false,
    errMsg: "",
  });
  const { busy, sendCode, enter } = formWork(page, router);

  onMounted(async () => {
    // Without a handed-over step there is nothing to verify. Replacing the route keeps this page
    // out of the history.
    if (!given) return void router.replace("/login");
    const { code, data } = await request("features/switch", { key: "qz244_disable_device_change_pass" });
    // The switch turns the feature off, so a successful answer without an explicit true allows it.
    // A failed request leaves it forbidden.
    page.canReplace = code === 0 && data.data !== true;
  });
  // A code or message that belongs to one number or address must not be carried over to another.
  watch([() => page.view, () => page.kind], () => {
    page.checkCode = "";
    page.errMsg = "";
  });

  function onSendCode({ nation: internationCode, num }: { nation: string; num: string }): Promise<void> {
    // Read before the callback is made, so that changing the view or kind while sendCode is
    // working cannot send num to the wrong request.
    const { view, kind } = page;
    return sendCode(num, () => {
      if (view === "bindnew") return sendBindingCode(kind, num, internationCode);
      return kind === "mail"
        ? request("profile/SendDynamicCodeForAuthUserEmail", { email: num })
        : request("profile/SendDynamicCodeForAuthUserMobil", { internationCode, mobile: num });
    });
  }

  async function onCheckCode(): Promise<void> {
    const { bound, nation: internationCode, checkCode } = page;
    const answer = await busy(
      page.kind === "mail"
        ? request("profile/AuthUserEmailForLogin", { email: bound.mail, code: checkCode, isLogin: false })
        : request("profile/AuthUserMobileForLogin", {
            internationCode,
            mobile: bound.phone,
            checkCode,
            isLogin: false,
          }),
    );
    // The code was used, so another one can be requested without waiting.
    useUser().destroyedVerifyPausedPayload(page.kind === "phone");
    await finish(answer);
  }

  // Signs nobody in: success just opens the "bindnew" view, from which onBind completes the
  // sign-in.
  async function onColleague(): Promise<void> {
    const answer = await busy(request("profile/AuthUserColleagueMobileForLogin", { mobile: page.colleague.trim() }));
    if (!answer) return;
    const { code, message } = answer;
    if (code !== 0) return handleError({ code, message, data: undefined });
    useUser().destroyedVerifyPausedPayload(true); // the countdown was for the old number
    page.view = "bindnew";
  }

  async function onBind(): Promise<void> {
    await finish(await busy(bind(page.kind, page)));
  }

  // Checks the password first. For an organisation that is not yet the sign-in: SidLoginByCorp has
  // to follow, unless a new password or a binding leads to another step before it.
  async function onPassword(): Promise<void> {
    const { account: userAccount, password: userPassword, corp: corpany } = page;
    const answer = await busy(request("profile/SidAuthVidPasswordByCorp", { userAccount, userPassword, corpany }));
    if (!answer) return;
    if (answer.code !== 0) return handleError(answer);
    const { isNeedChangePassword, isNeedBindMobile, loginUserId } = answer.data;
    // After a sign-in by phone this step follows even if the engine did not ask for it. It is
    // tested before the binding, so a person who needs both gets the password step.
    if (isNeedChangePassword || isAfterPhone) return toNewPassword(answer.data);
    if (isNeedBindMobile && !(await isSkipedBind(loginUserId))) {
      return goToStep(router, "modify", { type: "verifyMobile", corp: corpany, user: answer.data, device });
    }
    if (!corpany) return void (await enter(loginUserId));
    const signedIn = await busy(request("profile/SidLoginByCorp", { corpany }));
    // For an organisation the person enters as its own user, not as the loginUserId of the
    // password check.
    if (signedIn?.code === 0) await enter(corpany.userId);
    else if (signedIn) await handleError(signedIn, t("登录失败"));
  }

  // Shared end of onCheckCode and onBind. An undefined result from busy means that there is
  // nothing to go on with.
  async function finish(answer: NativeResult<LoginResult> | undefined): Promise<void> {
    if (!answer) return;
    if (answer.code !== 0) return handleError(answer);
    if (answer.data.isNeedChangePassword) return toNewPassword(answer.data);
    await enter(answer.data.loginUserId);
  }

  /** After a sign-in by phone the new password is for the account in all organisations. */
  function toNewPassword(user: LoginResult, code = 0): Promise<void> {
    const { password: pass, corp: corpany } = page;
    const corp = isAfterPhone ? null : corpany;
    return goToStep(router, "modify", { type: "resetPassword", pass, corp, user, code, device });
  }

  // The failure text matters just for codes that have no step of their own; the others navigate
  // instead of setting errMsg.
  async function handleError(answer: NativeResult<LoginResult | undefined>, failure = t("验证失败")): Promise<void> {
    const { code, data } = answer;
    switch (code) {
      case Obstacle.reset:
      case Obstacle.weak:
        return toNewPassword(data ?? {}, code);
      case Obstacle.passwordToo:
      case Obstacle.passwordAsWell:
        if (page.corp) {
          await goToStep(router, "loginEquip", { type: "pass", name: page.corp.staffUserName, corp: page.corp });
        }
        return;
      case Obstacle.deviceLocked:
        return goToStep(router, "verifyResult", { type: "fail", name: device?.name ?? data?.userName ?? "" });
      case Obstacle.binding:
        return goToStep(router, "modify", { type: "verifyMobile", user: data, code, device });
      default:
        page.errMsg = reasonOf(answer, failure);
    }
  }

  // Goes back view by view before leaving the page: from "bindnew" to "verifyworkmate", then to
  // "verify" if a number or address is known, and after that to the device step or the login page.
  async function goBack(): Promise<void> {
    if (page.view === "bindnew") page.view = "verifyworkmate";
    else if (page.view === "verifyworkmate" && hasBound) page.view = "verify";
    else if (device) await goToStep(router, "loginEquip", device);
    else await backToLogin(router);
  }

  return { page, onSendCode, onCheckCode, onColleague, onBind, onPassword, goBack };
}
