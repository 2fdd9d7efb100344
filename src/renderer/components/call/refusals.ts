/*
 * Turns the answer to a call that failed into a text for the person who called.
 */
import type { NativeResult } from "../../../bridge/native.ts";
import { VoipErrorType } from "../../../common/codes/call.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";

/** Why nobody could be rung. The engine sends no text with these codes. */
export function whyNotRung(answer: NativeResult): string {
  // Success is not checked here, so ask only once the call is known to have failed.
  switch (answer.code) {
    case VoipErrorType.kMultiTerminalTalking:
      return t("其他终端已在通话中");
    case VoipErrorType.kNotYourContact:
    case VoipErrorType.kSendMessageOtherNotYourFriend:
      return t("对方不是你的联系人，无法呼叫");
    // The reverse of the case above: here the caller is missing from the other person's contacts.
    case VoipErrorType.kSendMessageYouNotOtherFriend:
      return t("你还不是对方的联系人，无法呼叫");
    case VoipErrorType.kSendMessageYouCloseExt:
      return t("无外部联系人权限，无法呼叫，如需权限请联系管理员");
    case VoipErrorType.kSendMessageOtherCloseExt:
      return t("对方无外部联系人权限，发起通话失败");
    // Other codes get their text from reasonOf, which is handed a general one.
    default:
      return reasonOf(answer, t("呼叫失败"));
  }
}
