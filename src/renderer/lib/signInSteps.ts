import type { Router } from "vue-router";
import type { LoginCorpRecord, LoginResult } from "../../bridge/signIn.ts";

/** Data that each page of the sign-in gets from the one before. */
export interface SignInSteps {
  modify: {
    type: "resetPassword" | "verifyMobile" | "modifyPassword";
    /** The typed password. */
    pass?: string | null;
    corp?: LoginCorpRecord | null;
    user?: LoginResult;
    code?: number;
    isUnlockReset?: boolean;
    /** The device check before this step, for going back. */
    device?: SignInSteps["loginEquip"];
  };
  verifyInfo: /** `account`: what was typed, where no organisation says who it is. */
    | { type: "account"; corp?: LoginCorpRecord; account: string; sms3rdLogin: true }
    /** The data of the page before, for going back to it. */
    | { type: "device"; device: SignInSteps["loginEquip"] };
  loginEquip:
    | { type: "pass"; name: string; corp: LoginCorpRecord }
    | { email: string; phone: string; name: string; nation: string };
  /** The applicant's name, and the way back. */
  verifyForm: { name: string; goBack: () => void };
  verifyResult: { type: "fail"; name: string } | { type: "applied"; desc: string };
}

let handedOver: Partial<SignInSteps> = {};

/**
 * Passed in memory, because the browser writes addresses and history to disk, and the data includes passwords and phone
 * numbers.
 */
export async function goToStep<Name extends keyof SignInSteps>(
  router: Router,
  name: Name,
  params: SignInSteps[Name],
): Promise<void> {
  handedOver = { [name]: params };
  await router.push({ name });
}

/** Opens the check of a new device, which sends a code to the account's phone or mail address. */
export function toDeviceCheck(
  router: Router,
  { email = "", mobile: phone = "", userName: name = "", internationCode: nation = "" }: LoginResult,
): Promise<void> {
  return goToStep(router, "loginEquip", { email, phone, name, nation });
}

/** Returns to the forms, without signing in automatically. */
export async function backToLogin(router: Router): Promise<void> {
  await router.push({ name: "login", query: { action: "back" } });
}

/** Reads the data once. After a reload there is none, and the sign-in starts again. */
export function takeStep<Name extends keyof SignInSteps>(name: Name): SignInSteps[Name] | undefined {
  const params = handedOver[name];
  handedOver = {};
  return params;
}
