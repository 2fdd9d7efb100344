import { PASSWORD_LENGTH } from "../../common/limits.ts";
import { t } from "./translator.ts";

/** What a new password has to be like. Some organisations want special characters in it too. */
export function passwordRules(isStrict: boolean): string {
  const length = { a: PASSWORD_LENGTH.least, b: PASSWORD_LENGTH.most };
  return isStrict
    ? t("长度{a}-{b}位，须同时包含数字、字母和特殊字符", length)
    : t("长度{a}-{b}位，且同时包含数字和字母", length);
}
