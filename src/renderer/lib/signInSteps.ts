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
  };
  verifyInfo:
    | { type: "account"; corp?: LoginCorpRecord; sms3rdLogin: true }
    /** What the page before was given, to go back to it. */
    | { type: "device"; device: SignInSteps["loginEquip"] };
  loginEquip:
    | { type: "pass"; name: string; corp: LoginCorpRecord }
    | { email: string; phone: string; name: string; nation: string };
  verifyResult: { type: "fail" };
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

/** Once. Nothing after a reload: the sign-in begins anew then. */
export function takeStep<Name extends keyof SignInSteps>(name: Name): SignInSteps[Name] | undefined {
  const params = handedOver[name];
  handedOver = {};
  return params;
}
