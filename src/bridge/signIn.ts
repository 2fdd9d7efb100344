import type { UserId } from "./ids.ts";

/**
 * An organisation in which a phone number can sign in. Pages send the whole record back, with fields that they have
 * added.
 */
export interface LoginCorpRecord {
  corpanyId: string;
  corpName: string;
  /** The person's id in that organisation. */
  userId: UserId;
  staffUserAccount: string;
  staffUserName: string;
  /** Absolute path of a picture on this machine, or empty. */
  staffUserHeadImage: string;
  /** The person was invited and is no member yet. Signing in makes them one. */
  corpanyStatusNoActive: boolean;
}

export type SignInMethod = "qrcode" | "account" | "dynamicVerifyCode" | "thirdApp";
export type LoginTypeRecord = Record<SignInMethod, boolean>;

export interface AdminServerConfig {
  adminAddress: string;
  adminPort: number;
  externalAdminAddress: string;
  externalAdminPort: number;
  /** "local_agency_name" stands for no name. */
  agencyName: string;
  /** 0: the server was entered by its domain, 1: by its address. */
  selectedSetting: number;
  /** The ways to sign in that the server offers. */
  loginType: LoginTypeRecord;
  /** The way used last is true. */
  lastLoginType: LoginTypeRecord;
  /** The account used last. */
  account: string;
  /** What the person last used in either form, however they signed in. */
  lastPerson: { account: string; phone: string; callingCode: string };
  userLoginWording?: { userAccountWording: string; typeAccountName: string; userPasswordWording: string };
  thirdParty?: ThirdParty;
}

/** An identity provider of the organisation. */
export interface ThirdParty {
  thirdPartyLoginAppName: string;
  /** The text of the button. If it is empty, it is made from the name. */
  thirdPartyLoginUrlName: string;
  /** An address that opens the provider's program, or its page in the system's browser. */
  thirdPartyLoginScheme: string;
  /** The provider's page, to be shown inside the client. */
  thirdPartyLoginH5Url: string;
  thirdPartyLoginAppDownloadUrl: string;
}

/** The answer to a sign-in, even if it was refused. The code decides which fields are set. */
export interface LoginResult {
  loginUserId?: UserId;
  isNeedChangePassword?: boolean;
  isNeedBindMobile?: boolean;
  /** The account is locked after wrong passwords. A new password unlocks it. */
  isUnlockResetPasswordKey?: boolean;
  /** Has to be sent with the new password, as `thirdToken`. */
  firstChangePswThirdToken?: string;
  userName?: string;
  mobile?: string;
  email?: string;
  internationCode?: string;
  message?: string;
  title?: string;
  content?: string;
  url?: string;
}

export interface ServerAddress {
  ip?: string;
  port?: number | "";
}
