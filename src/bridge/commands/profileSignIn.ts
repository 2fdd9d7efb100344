import type { UserId } from "../ids.ts";
import type { AdminServerConfig, LoginCorpRecord, LoginResult, ServerAddress } from "../signIn.ts";

interface PhoneNumber {
  internationCode: string;
  mobile: string;
}

/** The result of a check or a binding. The session is open unless a new password has to be set first. */
type StepResult = LoginResult;

export interface ServerCommands {
  "profile/getDefaultLoginServerStatus": {
    args: void;
    data: void;
    beside: { hasNotSettedLoginServer: boolean; hasNotSettedLoginServerBeforeReplaceInfo: boolean };
  };
  "profile/autoGetAdminConfig": { args: void; data: void };
  /** Connects to the server, and stores its address when it answers. */
  "profile/getAgency": {
    args: {
      domain?: string;
      useIPPort?: boolean;
      ipport?: { inner?: ServerAddress; outer?: ServerAddress };
      /** Only checks the server, and stores nothing. */
      isOnlyCheck?: boolean;
    };
    data: { agencyname: string; corp_name: string; corp_full_name: string };
  };
  "profile/SetLoginServerAgencyName": { args: { domain: string }; data: void };
  "profile/setLoginServerSelectedSetting": { args: { type: number }; data: void };
  /** Refused while no server is known. */
  "profile/getAdminServerConfig": { args: void | object; data: AdminServerConfig };
  "profile/isOpenADAuthSwitch": { args: void; data: { result: boolean } };
  "profile/isOpenHttpAuthSwitch": { args: void; data: { result: boolean } };
  "profile/HelpfeedbackUrl": { args: void; data: void; beside: { url: string } };
  "profile/replaceAdminIpOrDomain": {
    args: {
      url: string;
      /** For a browser outside, which may have kept a stranger's answer for the usual address. */
      isForOutside?: boolean;
    };
    data: { url: string };
  };
}

export interface SessionCommands {
  "profile/getLoginConfig": {
    args: { queryCanAutoLogin: boolean };
    data: {
      isCanAutoLogin: boolean;
      userId: UserId | "";
      userName: string;
      /** Absolute path, or empty. */
      userAvatarPath: string;
      userPhone: string;
      corpName: string;
      agencyName: string;
    };
  };
  "profile/login": {
    args:
      | { account: string; password: string; loginType?: undefined }
      | { loginType: "auto" }
      | { loginType: "qrcode" }
      | { loginType: "third_app_auth_code"; code: string };
    /** `taskId`: for cancelling a shown code by "utils/abortTask". */
    data: LoginResult & { taskId?: number };
  };
  "profile/canAutoQrcodeLogin": {
    args: void | object;
    data: { canAutoQrcodeLogin: boolean; userId: UserId | ""; userName: string; userAvatarPath: string };
  };
  "profile/autoQrcodeLogin": { args: void | object; data: { taskId: number } };
  "profile/getDynamicVerifyCode": { args: { phoneInternationCode: string; getCodeAlias: string }; data: void };
  /** Only checks the phone number. The organisations follow by `profile/SidGetCorpList`. */
  "profile/loginByDynamicVerifyCode": {
    args: { phoneInternationCode: string; getCodeAlias: string; code: string };
    data: LoginResult;
  };
  "profile/SidGetCorpList": { args: void; data: { corpanyList: LoginCorpRecord[] } };
  "profile/SidLoginByCorp": { args: { corpany: LoginCorpRecord }; data: LoginResult };
  "profile/SidAuthVidPasswordByCorp": {
    args: { userAccount: string; userPassword: string; corpany?: LoginCorpRecord | null };
    data: LoginResult;
  };
  "profile/SidChangeVidPasswordByCorp": {
    args: { userAccount: string; userOldPassword: string; userNewPassword: string; corpany: LoginCorpRecord };
    data: LoginResult;
  };
  "profile/IsCurrentUserLogin": { args: void; data: { result: boolean } };
  "profile/logout": { args: void | object; data: void };
  /** Removes what the sign-in "auto" would use. The open session continues. */
  "profile/clearAccountInfo": { args: void; data: void };
}

export interface PasswordCommands {
  "profile/isOpenNewChangePasswordRules": { args: void; data: { result: number } };
  "profile/checkPasswordFormat": { args: { password: string }; data: void };
  "profile/changePassword": {
    args: {
      oldPassword: string;
      newPassword: string;
      changePasswordType: "beforeLogin" | "forLoginError" | "firstLogin";
      /** Refers to the sign-in that is running, not to the person who is signed in. */
      isLogin?: boolean;
      thirdToken?: string;
      isIgoreOldPwd?: boolean;
    };
    data: LoginResult;
  };
  "profile/isNeedHideModifyPswBtn": { args: void; data: { needHide: boolean } };
}

export interface CheckCommands {
  "profile/SendModifyMobileCheckCode": { args: PhoneNumber; data: void };
  "profile/MobifyMobile": { args: PhoneNumber & { checkCode: string; isLogin?: boolean }; data: StepResult };
  "profile/SendModifyUserEmailCode": { args: { email: string }; data: void };
  "profile/ModifyUserEmail": { args: { email: string; code: string; isLogin?: boolean }; data: StepResult };
  "profile/skipMobileCheck": { args: void; data: StepResult };
  "profile/SendDynamicCodeForAuthUserMobil": { args: PhoneNumber; data: void };
  "profile/SendDynamicCodeForAuthUserEmail": { args: { email: string }; data: void };
  "profile/AuthUserMobileForLogin": { args: PhoneNumber & { checkCode: string; isLogin?: boolean }; data: StepResult };
  "profile/AuthUserEmailForLogin": { args: { email: string; code: string; isLogin?: boolean }; data: StepResult };
  "profile/AuthUserColleagueMobileForLogin": { args: { mobile: string }; data: void };
  "profile/AskForAdminCheckDevice": { args: { requestReason: string }; data: { successMessage?: string } };
  "profile/verifyRealName": { args: { realName: string }; data: { isReal: boolean } };

  "message/getDeviceCheckStat": {
    args: { startTime?: number; limit: number };
    data: { deviceList: DeviceApplication[]; isEnd: boolean };
  };
  "message/adminDeviceCheck": { args: { vid: UserId; id: string; isPass: boolean }; data: void };
}

/** An application to sign in on a new device. */
export interface DeviceApplication {
  requestVid: UserId;
  id: string;
  /** In seconds. Different for each application, because the next page of the list is asked for by it. */
  ctime: number;
  /** One of `ApplicationState`. */
  state: number;
}
