import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Push } from "../events.ts";
import { endRequest } from "./phone.ts";
import { pictureFile } from "./pictures.ts";
import { continueSignIn } from "./signIn.ts";

/** What somebody has done on their phone. */
export interface PhoneAnswer {
  fingerprint: string;
  step: "scanned" | "refused" | "allowed";
  person: UserId;
  /** What was stored as the person's password then. */
  password?: string;
}

/** Handles what was done on the phone, in the client that has shown this code. */
export function hearPhone({ fingerprint, step, person, password }: PhoneAnswer, context: Context): Push[] {
  const { session, organisation } = context;
  if (session.phoneRequest?.fingerprint !== fingerprint) return [];
  if (step === "scanned") {
    const { name, avatar } = organisation.row<{ name: string; avatar: string }>`
      SELECT name, avatar FROM people WHERE id = ${person}`!;
    const imagePath = pictureFile(context, avatar);
    const checked: Push = { eventName: "profile/qrcodeCheck", eventData: { userId: person, userName: name } };
    return imagePath ? [checked, { eventName: "profile/qrcodeCheckAvator", eventData: { imagePath } }] : [checked];
  }
  endRequest(context);
  return step === "refused" ? [{ eventName: "profile/qrcodeRefuse", eventData: {} }] : letIn(context, person, password);
}

/** Continues the sign-in. When it succeeds, opening the session sends the push. */
function letIn(context: Context, userId: UserId, password: string | undefined): Push[] {
  const account = context.organisation.row<{ account: string }>`SELECT account FROM people WHERE id = ${userId}`!;
  // The phone has proved who the person is: a new device needs no other check.
  context.session.signIn = { userId, ...account, method: "qrcode", isProven: true, isChecked: true, password };
  try {
    const { isNeedChangePassword, isUnlockResetPasswordKey } = continueSignIn(context);
    if (!isNeedChangePassword && !isUnlockResetPasswordKey) return [];
    const message = i18n.t("请先用帐号和密码登录，并设置新密码");
    return [{ eventName: "profile/finishLogining", eventData: { code: FAILED, data: { message } } }];
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const { code, message, details } = error;
    return [{ eventName: "profile/finishLogining", eventData: { code, data: { ...details, message } } }];
  }
}
