/*
 * Runs the first page of the sign-in from its logo to a usable form, and adapts the form when the
 * server pushes new options. After mounting, initConfig asks for the state of the server and then
 * leaves for the domain page, fetches a default configuration or goes on to initLoginConfig. That
 * either continues the last session or lets getAdminServerConfig load the options and choose a
 * form. One reactive page object is shared with createSignIn, which calls getAdminServerConfig
 * itself when the session cannot be continued. Requests made through inTime can end without an
 * answer, and the code treats that like a refusal.
 */
import { onMounted, reactive } from "vue";
import { useRoute, useRouter } from "vue-router";
import { type PushListener, request } from "../../../bridge/ipcBridge.ts";
import type { DataOf } from "../../../bridge/native.ts";
import { ipcGetAllWinIds, ipcGetGlobalAttr, ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import type { AdminServerConfig, LoginTypeRecord, SignInMethod } from "../../../bridge/signIn.ts";
import { inTime } from "../../../common/inTime.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { painted } from "../../lib/drawing.ts";
import { useBus, usePushes, useWindowMessage } from "../../lib/listening.ts";
import { isMac, isWin32 } from "../../lib/platform.ts";
import { t } from "../../lib/translator.ts";
import { userPool } from "../../lib/userPool.ts";
import { canAutoLoginBySetting } from "../../lib/userSettingService.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { showMainWindow } from "../../lib/windowTool.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import type { SignInForm } from "../../store/modules/user/state.ts";
import { loadFrame } from "./enterHome.ts";
import { keepLoginType } from "./lastLoginType.ts";
import { type LoginMethod, startState } from "./loginState.ts";
import { createSignIn } from "./signIn.ts";
import { toSignInSize } from "./windowSize.ts";

/** Quicker answers show no progress. */
const WAIT_SHOWS_AFTER_MS = 200;
/** The main window and one in reserve. */
const ENOUGH_WINDOWS = 2;

const KEYS: Record<SignInMethod, SignInForm> = {
  qrcode: "qrcodeLogin",
  account: "accountLogin",
  dynamicVerifyCode: "phoneLogin",
  thirdApp: "thirdLogin",
};

/** The first page of the sign-in. It decides which form to show, or continues the last session. */
export function useLogin() {
  // createSignIn has to get this reactive object and not the plain one, since Vue would not notice
  // what it writes to the plain one.
  const page = reactive(startState());
  const user = useUser();
  const router = useRouter();
  const { query } = useRoute();
  const signIn = createSignIn(page, router, getAdminServerConfig);

  async function initConfig(): Promise<void> {
    page.content = "logo";
    page.errMsg = "";
    // Only a page that still shows the logo changes. If the form is ready after 150 ms, content is
    // already "login" and the timer does nothing.
    setTimeout(() => {
      if (page.content === "logo") page.content = "loading";
    }, WAIT_SHOWS_AFTER_MS);
    const status = await inTime(request("profile/getDefaultLoginServerStatus"));
    // A missing status fails this test too, because undefined is not 0.
    if (status?.code !== 0) return showFailure();
    if (status.hasNotSettedLoginServer) await router.replace("/domain");
    else if (status.hasNotSettedLoginServerBeforeReplaceInfo) await getAdminServerConfigWithDefault();
    else await initLoginConfig();
  }

  async function getAdminServerConfigWithDefault(): Promise<void> {
    page.content = "loading";
    const answer = await inTime(request("profile/autoGetAdminConfig"));
    // The argument rules out continuing the last session, so a configuration that was just fetched
    // leads to the forms.
    if (answer?.code === 0) await initLoginConfig(true);
    else showFailure(answer?.message);
  }

  function showFailure(message?: string): void {
    page.content = "failed";
    page.errMsg = message || t("加载失败，请重试");
  }

  async function initLoginConfig(fromDefault = false): Promise<void> {
    const isBack = query.action === "back";
    // Somebody who comes back from a later step may already be signed in. That session is ended
    // first, and inTime keeps a slow logout from blocking the page.
    if (isBack) await inTime(logout());
    const { loginType, userName = "", nation } = user.tempInputAccount;
    // What the person typed before is put back now, ahead of the server's suggestions, which only
    // fill fields that are still empty. Any other kind of sign-in than "accountLogin" has stored a
    // phone number.
    if (loginType === "accountLogin") page.account = userName;
    else if (loginType) offerNumber(userName, nation);
    setHelpConfig();
    const isWanted = async () => (await ipcGetGlobalAttr("signedIn")) !== undefined || canAutoLoginBySetting();
    // The order saves work: after a return or with a default configuration, neither the attribute
    // nor the setting is read. No answer in time counts as no.
    const mayResume = !fromDefault && !isBack && (await inTime(isWanted()));
    // The forms are not loaded here after a refused session, because autoLogin does that itself
    // through its callback.
    if (mayResume && (await offerLastSession())) await signIn.autoLogin();
    else await getAdminServerConfig();
    prepareWindow();
  }

  async function logout(): Promise<void> {
    const { code, data } = await request("profile/IsCurrentUserLogin");
    if (code === 0 && data.result) await useMessage().logout();
  }

  // Callers do not wait for this, so a slow answer does not delay the form. Without a value the
  // address is set to null.
  async function setHelpConfig(): Promise<void> {
    const { data } = await request("features/getValue", { key: "qz253_help_url" });
    user.setHelpUrl(data?.value ?? null);
  }

  /** Shows the person whose session can be continued. Answers false when there is none. */
  async function offerLastSession(): Promise<boolean> {
    const config = await inTime(user.invokeLoginConfig(true, true));
    if (!config?.isCanAutoLogin) return false;
    page.loginConfig = config;
    page.type = "autoLogin";
    page.content = "login";
    return true;
  }

  /** Shows the forms. A late answer of the engine still counts until the person tries something else. */
  function leaveAutoLogin(): void {
    // Without this, the ways to sign in would return at once. The number of attempts stays the
    // same, which is why the pending answer is still accepted.
    page.isLogining = false;
    getAdminServerConfig();
  }

  async function getAdminServerConfig(): Promise<void> {
    const answer = await inTime(request("profile/getAdminServerConfig", {}));
    if (answer?.code !== 0 || !answer.data) return showFailure(answer?.message);
    user.getAdminLoginConfig(answer);
    const { userLoginWording: wording, loginType, lastLoginType, account, lastPerson } = answer.data;
    if (wording) {
      page.hint.account = wording.userAccountWording || wording.typeAccountName;
      page.hint.pass = wording.userPasswordWording;
    }
    // Has to come before setLoginType, which takes both the name of the third-party button and the
    // decision to offer it from thirdInfo.
    page.thirdInfo = answer.data.thirdParty;
    setLoginType(loginType, lastLoginType);
    // The first number wins, so the order is what the person typed, then the last person's phone,
    // then the account if the last sign-in was by code. With no typed number, an empty phone and
    // the account "123", the field ends up with "123".
    offerNumber(lastPerson.phone, lastPerson.callingCode);
    if (lastLoginType.dynamicVerifyCode) offerNumber(account);
    else page.account ||= account;
    page.account ||= lastPerson.account;
    // Set only after the hints, the form and the suggestions are in place, so the form does not
    // appear half filled.
    page.content = "login";
    setAgency(answer.data);
  }

  /** Without its calling code the number would be somebody else's. */
  function offerNumber(phone: string, nation = ""): void {
    const { phoneInfo } = page;
    // Number and calling code change together or not at all. If no code is given, the present one
    // stays, which is "86" at the start.
    if (!phoneInfo.phone) Object.assign(phoneInfo, { phone, nation: nation || phoneInfo.nation });
  }

  function thirdName(): string {
    const a = page.thirdInfo?.thirdPartyLoginAppName;
    return a ? t("{a}登录", { a }) : t("第三方登录");
  }

  /** Keeps the current form if the server offers it. Otherwise the way that was tried last, even if it failed. */
  function setLoginType(loginType: LoginTypeRecord, last?: LoginTypeRecord): void {
    const methods: (LoginMethod & { isOffered: boolean })[] = [
      { key: "qrcodeLogin", value: t("扫码登录"), isOffered: loginType.qrcode },
      { key: "accountLogin", value: t("帐号登录"), isOffered: loginType.account },
      { key: "phoneLogin", value: t("手机号登录"), isOffered: loginType.dynamicVerifyCode },
      { key: "thirdLogin", value: thirdName(), isOffered: loginType.thirdApp && page.thirdInfo !== undefined },
    ];
    page.loginMethods = methods.filter(({ isOffered }) => isOffered);
    // Without a last way the form is left alone. "autoLogin" and "corpList" are not among the
    // methods, so with a last way given they are replaced here.
    if (!last || page.loginMethods.some(({ key }) => key === page.type)) return;
    const used = (Object.keys(KEYS) as SignInMethod[]).find((method) => last[method]);
    const offered = page.loginMethods.map(({ key }) => key);
    // Ordered by preference: the way last tried here, the one the server remembers, the account
    // form, then whatever is offered. If the server remembers dynamicVerifyCode but offers only
    // qrcode and account, and nothing was tried here, "phoneLogin" is passed over and
    // "accountLogin" is chosen.
    const wanted = [user.tempInputAccount.loginType, used && KEYS[used], "accountLogin" as const, ...offered];
    page.type = wanted.find((form) => form && offered.includes(form)) ?? "accountLogin";
  }

  async function setAgency(config: AdminServerConfig): Promise<void> {
    const { selectedSetting, agencyName: domain } = config;
    const inner = { ip: config.adminAddress, port: config.adminPort };
    const outer = { ip: config.externalAdminAddress, port: config.externalAdminPort };
    const useIPPort = selectedSetting === 1;
    // An address is usable only with both ip and port, and one usable pair is enough. If the inner
    // one lacks its port but the outer one is complete, the request is still made.
    const isKnown = useIPPort ? [inner, outer].some(({ ip, port }) => ip && port) : domain;
    if (!isKnown) return;
    const { code, data } = await request("profile/getAgency", { domain, useIPPort, ipport: { inner, outer } });
    if (code === 0) keepAgency(data);
  }

  function keepAgency(agency: DataOf<"profile/getAgency">): void {
    // An answer without a name leaves the stored names as they are.
    if (!agency.corp_name) return;
    user.setAgencyInfo(agency);
    user.setCorpName(agency.corp_name);
    if (agency.agencyname) user.SET_AGENCY_NAME(agency.agencyname);
  }

  // Releasing isLogining lets the new form be used while an older request is still pending. A
  // refused automatic sign-in sees the changed type and then leaves the chosen form alone.
  function changeLoginType(type: SignInForm): void {
    page.isFirstView = false;
    page.type = type;
    page.isLogining = false;
    page.errMsg = "";
  }

  function refresh({ loginType, lastLoginType }: Pushes["profile/adminServerConfigRefresh"]): void {
    setHelpConfig();
    if (!loginType || Object.keys(loginType).length === 0) return;
    // Stored before the checks below, because the handling of refusals reads it later even if the
    // forms are not visible now.
    keepLoginType({ ...loginType, lasttype: lastLoginType });
    // Choosing a form now would take the person out of a running automatic sign-in or away from
    // the list of corps.
    if (page.content !== "login" || page.type === "autoLogin" || page.type === "corpList") return;
    setLoginType(loginType, lastLoginType);
    user.getAdminLoginConfig();
  }

  const hearPush: PushListener = ({ eventName, eventData }) => {
    if (eventName === "profile/adminServerConfigRefresh") refresh(eventData);
  };

  corpConfig.register();
  userPool.register();
  appHelper.enterHome(false);
  windowManager.toSetLoginTopBar();
  const sized = toSignInSize();
  usePushes(hearPush);
  useWindowMessage("reloadLogin", initConfig);
  useBus("logincode", signIn.doLoginCode);
  request("setting/enableConsoleLog", { enableConsoleLog: true });
  request("debug/setDeviceType", { deviceType: isMac() ? "mac" : isWin32() ? "win" : "linux" });

  onMounted(async () => {
    // When a session has ended, the window is hidden only if another program has the keys.
    const how = query.action === "logout" ? "showInactive" : "show";
    // Not awaited, so loading starts while the window is still being sized and drawn. The window
    // itself is shown only after both.
    sized.then(painted).then(() => showMainWindow(how));
    await initConfig();
    // Loads the frame while the person types the password.
    if (page.content === "login") requestIdleCallback(() => loadFrame(router));
  });

  return { page, ...signIn, initConfig, leaveAutoLogin, changeLoginType };
}

async function prepareWindow(): Promise<void> {
  const windows = await ipcGetAllWinIds();
  if (windows.length <= ENOUGH_WINDOWS) ipcInvoke("prepare_window");
}
