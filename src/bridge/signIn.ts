import type { UserId } from "./ids.ts";

/** One organisation in which a phone number can sign in. It comes back whole, with what pages added. */
export interface LoginCorpRecord {
  corpanyId: string;
  corpName: string;
  /** The person's id in that organisation. */
  userId: UserId;
  staffUserAccount: string;
  staffUserName: string;
  /** Absolute path of a picture on this machine, or empty. */
  staffUserHeadImage: string;
  /** Invited and not yet a member: signing in joins. */
  corpanyStatusNoActive: boolean;
}

export type SignInMethod = "qrcode" | "account" | "dynamicVerifyCode" | "thirdApp";
export type LoginTypeRecord = Record<SignInMethod, boolean>;

export interface AdminServerConfig {
  adminAddress: string;
  adminPort: number;
  externalAdminAddress: string;
  externalAdminPort: number;
  /** "local_agency_name" is none. */
  agencyName: string;
  /** 0 the server is known by its domain, 1 by its address */
  selectedSetting: number;
  /** The methods that the server offers. */
  loginType: LoginTypeRecord;
  /** The method used last is true. */
  lastLoginType: LoginTypeRecord;
  /** The account used last. */
  account: string;
  /** What they would enter in either form, however they signed in. */
  lastPerson: { account: string; phone: string };
  userLoginWording?: { userAccountWording: string; typeAccountName: string; userPasswordWording: string };
  thirdParty?: ThirdParty;
}

/** An identity provider of the organisation's. */
export interface ThirdParty {
  thirdPartyLoginAppName: string;
  /** On the button. Empty: made from the name. */
  thirdPartyLoginUrlName: string;
  /** Opens the provider's program, or its page in the system's browser. */
  thirdPartyLoginScheme: string;
  /** Its page, to be shown inside. */
  thirdPartyLoginH5Url: string;
  thirdPartyLoginAppDownloadUrl: string;
}

/** What a sign-in answers, refused ones too: the code says which fields are there. */
export interface LoginResult {
  loginUserId?: UserId;
  isNeedChangePassword?: boolean;
  isNeedBindMobile?: boolean;
  /** Wrong passwords have locked the account: a new one opens it. */
  isUnlockResetPasswordKey?: boolean;
  /** Goes back with the new password as `thirdToken`. */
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
