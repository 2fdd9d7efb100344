/*
 * Collects what the sign-in pages need to know about the organisation's server and puts it into
 * `adminLoginConfig`. Part of it comes from requests to the engine and part from the key-value
 * store, and each reader writes its own field, so they can finish in any order. Whether a password
 * can be changed is then worked out from that state alone, without asking again.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import type { DataOf, ResultOf } from "../../../../bridge/native.ts";
import { kvname } from "../../../lib/kvname.ts";
import * as kvtool from "../../../lib/kvtool.ts";
import type { UserMutations, UserState } from "./state.ts";

/** The password belongs to another system and cannot be changed here. */
const OTHER_SYSTEM = 1;

export function signInActions(state: UserState, mutations: UserMutations) {
  /** `answer`: given by callers that have already asked the engine. */
  async function getAdminLoginConfig(answer?: ResultOf<"profile/getAdminServerConfig">): Promise<void> {
    const { code, data } = answer ?? (await request("profile/getAdminServerConfig"));
    if (code === 0) mutations.SET_ADMIN_CONFIG(data);
    // These four start even when the configuration could not be read, and nobody waits for them.
    // When the returned promise resolves, their fields may still hold the old values.
    getCurAuthType();
    getAdAuthStatus();
    getHttpAuthStatus();
    getThirdAuthModifyPwdUrl();
  }

  async function getAdAuthStatus(): Promise<void> {
    const { code, data } = await request("profile/isOpenADAuthSwitch");
    if (code === 0) mutations.SET_ADAUTH_STATUS(data.result);
  }

  async function getHttpAuthStatus(): Promise<void> {
    const { code, data } = await request("profile/isOpenHttpAuthSwitch");
    if (code === 0) mutations.SET_HTTPAUTH_STATUS(data.result);
  }

  async function getThirdAuthModifyPwdUrl(): Promise<void> {
    const url = await kvtool.get(kvname.thirdAuthModifyPwdUrl);
    if (url) mutations.SET_THIRD_MODIFY_PWD_URL(url);
  }

  async function getCurAuthType(): Promise<void> {
    const type = await kvtool.get(kvname.loginAuthTypeKey);
    // Only the empty string counts as missing. A plain truth test would also drop a type of 0.
    if (type !== "") mutations.SET_CUR_AUTH_TYPE(type);
  }

  function isCanModifyPwd(): boolean {
    const { curAuthType, adminConfig } = state.adminLoginConfig;
    // Ways to sign in that the server does not mention count as offered, so before any
    // configuration is loaded the answer is true. With `account` false and `dynamicVerifyCode`
    // missing it is still true; only both false, or the other system, make it false.
    const { account = true, dynamicVerifyCode = true } = adminConfig?.loginType ?? {};
    return curAuthType !== OTHER_SYSTEM && (account || dynamicVerifyCode);
  }

  /** The configuration of the last session. Nothing when the server knows neither the session nor the organisation. */
  async function invokeLoginConfig(
    setCorp: boolean,
    queryCanAutoLogin = false,
  ): Promise<DataOf<"profile/getLoginConfig"> | undefined> {
    const { code, data } = await request("profile/getLoginConfig", { queryCanAutoLogin });
    if (code !== 0 || !(data.isCanAutoLogin || data.corpName)) return undefined;
    // The name is stored only when the session cannot continue by itself. The condition above
    // guarantees that there is a name in that case.
    if (setCorp && !data.isCanAutoLogin) mutations.setCorpName(data.corpName);
    return data;
  }

  return {
    invokeLoginConfig,
    getAdminLoginConfig,
    getAdAuthStatus,
    getHttpAuthStatus,
    getThirdAuthModifyPwdUrl,
    getCurAuthType,
    isCanModifyPwd,
  };
}
