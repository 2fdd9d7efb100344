/*
 * Leads a person through the forms that stand between a sign-in and the home page: a new password,
 * a phone number or mail address, and the profile to confirm. The step taken from the previous
 * page decides the first form and brings the password, the code of the refusal and the corp. After
 * that page.type moves from form to form, mostly through handleResult, which turns an answer into
 * the profile, another step or an error text. The user id and the wish to skip the binding are
 * kept beside the page state, because later requests and toHome need them.
 */
import { onMounted, reactive, watch } from "vue";
import { useRouter } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { LoginCorpRecord, LoginResult } from "../../../bridge/signIn.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { Obstacle, SAME_PASSWORD } from "../../../common/codes/signIn.ts";
import { dialogBox } from "../../components/dialogWindow/dialogBox.ts";
import { passwordRules } from "../../lib/passwordRules.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { backToLogin, goToStep, type SignInSteps, takeStep, toDeviceCheck } from "../../lib/signInSteps.ts";
import { getSwitch } from "../../lib/switches.ts";
import { t } from "../../lib/translator.ts";
import { isSkipedBind, setSkipedBind } from "../../lib/userSettingService.ts";
import { useUser } from "../../store/modules/User.ts";
import { type BoundKind, bind, sendBindingCode } from "./binding.ts";
import { formWork } from "./formWork.ts";

interface ModifyState {
  /** The current form, or at the end the profile of the account. */
  type: SignInSteps["modify"]["type"] | "userLogin" | "verifyProfile";
  passwordRules: string;
  oldPassword: string;
  newPassword: string;
  newPasswordRepeat: string;
  /** What the last refusal of a password was about. */
  wrongField: "oldPassword" | "newPassword" | "newPasswordRepeat";
  bindtype: BoundKind;
  target: Record<BoundKind, string>;
  nation: string;
  checkCode: string;
  /** The organisation allows accounts without a phone number. */
  nocheckMobile: boolean;
  corp?: LoginCorpRecord;
  user?: UserRecord;
  isLogining: boolean;
  errMsg: string;
}

/** Steps that complete a sign-in: choosing a password, or adding a phone number or mail address. */
export function useModify() {
  const router = useRouter();
  const given = takeStep("modify");
  // The defaults let the setup run even when the page was opened without a step; the person is
  // sent to the login page after mounting. They replace only undefined, so pass and corp can still
  // be null here.
  const { user: answer = {}, pass, code: errcode = 0, corp, isUnlockReset = false } = given ?? {};
  // Starts with the id from the step and is replaced when a later answer brings another one.
  let loginUserId = answer.loginUserId;
  let skipsBinding = false;

  const page = reactive<ModifyState>({
    type: given?.type ?? "resetPassword",
    passwordRules: passwordRules(false),
    oldPassword: given?.type === "modifyPassword" ? (pass ?? "") : "",
    newPassword: "",
    newPasswordRepeat: "",
    wrongField: "newPassword",
    bindtype: "phone",
    target: { phone: "", mail: "" },
    nation: "86",
    checkCode: "",
    nocheckMobile: false,
    corp: corp ?? undefined,
    isLogining: false,
    errMsg: "",
  });

  const { busy, sendCode, enter } = formWork(page, router);

  onMounted(async () => {
    if (!given) return void router.replace("/login");
    // Fills in the known phone number or mail address before the two requests below are waited
    // for.
    if (page.type === "verifyMobile") showBinding(answer);
    const [rules, nocheckMobile] = await Promise.all([
      request("profile/isOpenNewChangePasswordRules"),
      getSwitch("qz244_nocheck_mobile"),
    ]);
    page.nocheckMobile = nocheckMobile === true;
    if (rules.code === 0 && rules.data.result === 1) page.passwordRules = passwordRules(true);
  });
  watch([() => page.oldPassword, () => page.newPassword, () => page.newPasswordRepeat, () => page.bindtype], () => {
    page.errMsg = "";
  });
  // A code was sent to one particular target, so it is of no use after a change between phone and
  // mail.
  watch(
    () => page.bindtype,
    () => {
      page.checkCode = "";
    },
  );

  function showBinding({ mobile = "", email = "", internationCode }: LoginResult): void {
    page.type = "verifyMobile";
    page.target = { phone: mobile, mail: email };
    page.nation = internationCode || "86";
    // Mail is preselected only if it is the sole known target. With both or neither the form
    // starts with the phone.
    page.bindtype = !mobile && email ? "mail" : "phone";
    // When the form appears again, an earlier skip must not count for it.
    skipsBinding = false;
  }

  async function modPasswordAndLogin(): Promise<void> {
    const { newPassword } = page;
    // Only "modifyPassword" takes the old password from the field. The other forms use the one
    // from the step, and null becomes an empty string.
    const oldPassword = page.type === "modifyPassword" ? page.oldPassword : (pass ?? "");
    if (newPassword !== page.newPasswordRepeat) {
      page.wrongField = "newPasswordRepeat";
      page.errMsg = t("两次密码输入不一致");
      return;
    }
    // Set before the request, so that a refused format points at the new password and not at a
    // field left over from an earlier refusal.
    page.wrongField = "newPassword";
    const format = await busy(request("profile/checkPasswordFormat", { password: newPassword }));
    if (!format) return;
    if (format.code !== 0) {
      page.errMsg = reasonOf(format, t("密码格式不正确"));
      return;
    }
    // An account of a chosen corp has its own request for the change. Unlocking goes through the
    // general one even if a corp is given.
    if (!isUnlockReset && page.corp?.userId) await loginCorp(page.corp, oldPassword, newPassword);
    else await changePassword(oldPassword, newPassword);
  }

  async function changePassword(oldPassword: string, newPassword: string): Promise<void> {
    // A change the person chose in "modifyPassword" is sent as "beforeLogin". Otherwise the code
    // of the sign-in decides: 0, an accepted sign-in that demands a new password, gives
    // "firstLogin", and a refusal with a positive code gives "forLoginError". An empty old
    // password also sets isIgoreOldPwd.
    const isVoluntary = page.type === "modifyPassword";
    const changed = await busy(
      request("profile/changePassword", {
        changePasswordType: isVoluntary ? "beforeLogin" : errcode > 0 ? "forLoginError" : "firstLogin",
        oldPassword,
        newPassword,
        thirdToken: answer.firstChangePswThirdToken ?? "",
        isIgoreOldPwd: oldPassword === "",
        isLogin: true,
      }),
    );
    if (!changed) return;
    if (changed.code !== 0) return handleResult(changed);
    // This change does not go on to the profile. The person returns to the login page and signs in
    // there.
    if (isVoluntary) {
      dialogBox.show({ message: t("密码已重置"), buttons: [t("确定")] }, () => router.push("/login"));
      return;
    }
    // Has to happen before the next line, which uses the id both for the skipped binding and for
    // the profile. An answer without an id keeps the earlier one.
    loginUserId = changed.data?.loginUserId ?? loginUserId;
    if (changed.data?.isNeedBindMobile && !(await isSkipedBind(loginUserId))) showBinding(changed.data);
    else await getProfileLogin(loginUserId);
  }

  async function loginCorp(corpany: LoginCorpRecord, userOldPassword: string, userNewPassword: string): Promise<void> {
    const { staffUserAccount: userAccount } = corpany;
    const passwords = { userAccount, userOldPassword, userNewPassword, corpany };
    const changed = await busy(request("profile/SidChangeVidPasswordByCorp", passwords));
    // The change alone does not enter. The profile form follows, and onEnter then signs in with
    // the corp.
    if (changed?.code === 0) page.type = "verifyProfile";
    else if (changed) await handleResult(changed);
  }

  function onSendCode({ nation, num }: { nation: string; num: string }): Promise<void> {
    // Read before sending, so that the request uses this kind even if the person switches between
    // phone and mail meanwhile.
    const { bindtype } = page;
    return sendCode(num, () => sendBindingCode(bindtype, num, nation));
  }

  async function onBind(): Promise<void> {
    const bound = await busy(bind(page.bindtype, page));
    if (bound) await handleResult(bound);
  }

  async function onJumpOver(): Promise<void> {
    const skipped = await busy(request("profile/skipMobileCheck"));
    if (!skipped) return;
    // Only remembered for now. It has to be set before handleResult, which may show the binding
    // again and thereby clear it.
    skipsBinding = skipped.code === 0;
    await handleResult(skipped);
  }

  async function handleResult(result: NativeResult<LoginResult | undefined>, failure = t("验证失败")): Promise<void> {
    const { code, data = {} } = result;
    switch (code) {
      case 0:
        return getProfileLogin(data.loginUserId ?? loginUserId);
      case UNREACHABLE:
        page.errMsg = t("网络错误");
        return;
      case Obstacle.newDeviceWithPhone:
      case Obstacle.newDeviceWithMail:
      case Obstacle.newDevice:
        return toDeviceCheck(router, data);
      case Obstacle.deviceLocked:
        return goToStep(router, "verifyResult", { type: "fail", name: data?.userName ?? "" });
      case Obstacle.binding:
        // Kept because the answer to the binding may come without an id, and the profile is then
        // read with this one.
        loginUserId = data.loginUserId ?? loginUserId;
        return showBinding(data);
      default:
        // Every code that reaches this point, apart from SAME_PASSWORD, is put down to the old
        // password.
        page.wrongField = code === SAME_PASSWORD ? "newPassword" : "oldPassword";
        page.errMsg = reasonOf(result, failure);
    }
  }

  /** Shows the profile of the account before the person enters. */
  async function getProfileLogin(userId: UserId | undefined): Promise<void> {
    // A missing id and an unreadable profile end in the same message, since both leave user empty.
    const user = userId && (await useUser().getUser({ userId, isForceIpcGet: true, needAvatar: true }));
    if (!user) {
      page.errMsg = t("无法读取你的资料，请重新登录");
      return;
    }
    page.user = user;
    page.type = "userLogin";
  }

  // On "userLogin" the person is already signed in and goes straight home. After a change for a
  // corp, the sign-in for that corp has to succeed first.
  async function onEnter(): Promise<void> {
    if (page.type === "userLogin" && page.user) return toHome(page.user.userId);
    if (!page.corp) return;
    const { userId } = page.corp;
    const signedIn = await busy(request("profile/SidLoginByCorp", { corpany: page.corp }));
    if (signedIn?.code === 0) await toHome(userId);
    else if (signedIn) await handleResult(signedIn, t("登录失败"));
  }

  async function toHome(userId: UserId): Promise<void> {
    // The skip is stored only once entering has worked, so an abandoned sign-in asks for the
    // binding again. Later sign-ins read this setting before they demand a phone number.
    if ((await enter(userId)) && skipsBinding) await setSkipedBind(true);
  }

  async function goBack(): Promise<void> {
    if (page.type === "verifyProfile") showBinding(answer);
    // After the first step the person is signed in, and can only go on through the forms.
    else if (given?.device && page.type === given.type) await goToStep(router, "loginEquip", given.device);
    else await backToLogin(router);
  }

  return { page, modPasswordAndLogin, onSendCode, onBind, onJumpOver, onEnter, goBack };
}
