import type { LoginCorpRecord, ThirdParty } from "../../../bridge/signIn.ts";

export type LoginForm = "qrcodeLogin" | "accountLogin" | "phoneLogin" | "thirdLogin";
export type LoginView = "autoLogin" | LoginForm | "corpList";

export interface LoginMethod {
  key: LoginForm;
  value: string;
}

export interface LoginState {
  /** Nothing but the logo at first; "failed" where the server's details cannot be had. */
  content: "logo" | "loading" | "failed" | "login";
  type: LoginView;
  /** Nobody has chosen another method yet. */
  isFirstView: boolean;
  account: string;
  password: string;
  phoneInfo: { phone: string; code: string; nation: string };
  /** What the server calls account and password. */
  hint: { account?: string; pass?: string };
  loginMethods: LoginMethod[];
  thirdInfo?: ThirdParty;
  corpList: LoginCorpRecord[];
  /** Who is being signed in again. */
  loginConfig?: { userName: string; userAvatarPath: string };
  isLogining: boolean;
  errMsg: string;
}

export function startState(): LoginState {
  return {
    content: "logo",
    type: "autoLogin",
    isFirstView: true,
    account: "",
    password: "",
    phoneInfo: { phone: "", code: "", nation: "86" },
    hint: {},
    loginMethods: [],
    corpList: [],
    isLogining: false,
    errMsg: "",
  };
}
