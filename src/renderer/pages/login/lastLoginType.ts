import type { LoginTypeRecord } from "../../../bridge/signIn.ts";

/** The ways to sign in that the server offers. `lasttype` is the way used last. */
export type PushedLoginType = LoginTypeRecord & { lasttype?: LoginTypeRecord };

const KEY = "loginType";

export function keepLoginType(record: PushedLoginType): void {
  localStorage.setItem(KEY, JSON.stringify(record));
}

export function lastLoginType(): PushedLoginType | undefined {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? "null") ?? undefined;
  } catch {
    return undefined;
  }
}
