import type { Router } from "vue-router";
import type { LoginCorpRecord, LoginResult } from "../../bridge/signIn.ts";

/** What each page of the sign-in is given by the one before. */
export interface SignInSteps {
  modify: {
    type: "resetPassword" | "verifyMobile" | "modifyPassword";
    /** What was typed as the password. */
    pass?: string | null;
    corp?: LoginCorpRecord | null;
    user?: LoginResult;
    code?: number;
    isUnlockReset?: boolean;
    /** Whose identity was checked before. Whoever goes back checks it again. */
    device?: SignInSteps["loginEquip"];
  };
  verifyInfo: /** `account`: what was typed, where no organisation says who it is. */
    | { type: "account"; corp?: LoginCorpRecord; account: string; sms3rdLogin: true }
    /** What the page before was given, to go back to it. */
    | { type: "device"; device: SignInSteps["loginEquip"] };
  loginEquip:
    | { type: "pass"; name: string; corp: LoginCorpRecord }
    | { email: string; phone: string; name: string; nation: string };
  /** Whose application it is, and where they came from. */
  verifyForm: { name: string; goBack: () => void };
  verifyResult: { type: "fail"; name: string } | { type: "applied"; desc: string };
}

let handedOver: Partial<SignInSteps> = {};

/** The browser writes addresses and history to disk: passwords and phone numbers stay out of both. */
export async function goToStep<Name extends keyof SignInSteps>(
  router: Router,
  name: Name,
  params: SignInSteps[Name],
): Promise<void> {
  handedOver = { [name]: params };
  await router.push({ name });
}

/** A new device is let in by whoever can read what the account has bound. */
export function toDeviceCheck(
  router: Router,
  { email = "", mobile: phone = "", userName: name = "", internationCode: nation = "" }: LoginResult,
): Promise<void> {
  return goToStep(router, "loginEquip", { email, phone, name, nation });
}

/** To the forms: whoever comes back is not signed in again by itself. */
export async function backToLogin(router: Router): Promise<void> {
  await router.push({ name: "login", query: { action: "back" } });
}

/** Once. Nothing after a reload: the sign-in begins anew then. */
export function takeStep<Name extends keyof SignInSteps>(name: Name): SignInSteps[Name] | undefined {
  const params = handedOver[name];
  handedOver = {};
  return params;
}
