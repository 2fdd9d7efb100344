import type { UserId } from "../../../bridge/ids.ts";
import type { LoginCorpRecord, ThirdParty } from "../../../bridge/signIn.ts";
import type { SignInForm } from "../../store/modules/user/state.ts";

export type LoginView = "autoLogin" | SignInForm | "corpList";

export interface LoginMethod {
  key: SignInForm;
  value: string;
}

export interface LoginState {
  /** "logo": at the start. "failed": the server's options could not be read. */
  content: "logo" | "loading" | "failed" | "login";
  type: LoginView;
  /** The person has not chosen another way to sign in yet. */
  isFirstView: boolean;
  account: string;
  password: string;
  phoneInfo: { phone: string; code: string; nation: string };
  /** The server's own names for account and password. */
  hint: { account?: string; pass?: string };
  loginMethods: LoginMethod[];
  thirdInfo?: ThirdParty;
  corpList: LoginCorpRecord[];
  /** The person who is being signed in again. */
  loginConfig?: { userId: UserId | ""; userName: string; userAvatarPath: string };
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
