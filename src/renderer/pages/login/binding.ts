import { request } from "../../../bridge/ipcBridge.ts";

export type BoundKind = "phone" | "mail";

/** The code that proves that a new number or mail address is the person's own. */
export function sendBindingCode(kind: BoundKind, target: string, internationCode: string) {
  return kind === "phone"
    ? request("profile/SendModifyMobileCheckCode", { internationCode, mobile: target })
    : request("profile/SendModifyUserEmailCode", { email: target });
}

/** What a form for it holds. */
interface BindingForm {
  target: Record<BoundKind, string>;
  nation: string;
  checkCode: string;
}

export function bind(kind: BoundKind, { target, nation: internationCode, checkCode }: BindingForm) {
  return kind === "phone"
    ? request("profile/MobifyMobile", { internationCode, mobile: target.phone, checkCode, isLogin: true })
    : request("profile/ModifyUserEmail", { email: target.mail, code: checkCode, isLogin: true });
}
