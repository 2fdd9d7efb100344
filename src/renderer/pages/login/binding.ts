import { request } from "../../../bridge/ipcBridge.ts";

export type BoundKind = "phone" | "mail";

/** Requests the code that verifies a new phone number or mail address. */
export function sendBindingCode(kind: BoundKind, target: string, internationCode: string) {
  return kind === "phone"
    ? request("profile/SendModifyMobileCheckCode", { internationCode, mobile: target })
    : request("profile/SendModifyUserEmailCode", { email: target });
}

/** The fields of the form for it. */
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
