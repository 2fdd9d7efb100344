import type { VerifyCodeEntry } from "../../bridge/settings.ts";
import { isNaN as isEmpty } from "../../common/stringHelper.ts";
import { t } from "./translator.ts";
import { getWith, setWith } from "./userSetting.ts";

// Characters that are removed while somebody types.
export const phoneReg = /\D/g;
export const codeReg = /\D/g;
export const portReg = /\D/g;
export const ipReg = /[^a-z\d.-]/gi;
export const agencyNameReg = /[^a-z\d]/gi;
export const agencyNameRegReplace = /\s+/g;

// Patterns for complete texts.
export const emailReg = /^[a-z\d]+([_.][a-z\d]+)*@[a-z\d]+([_.][a-z\d]+)*\.[a-z]{2,3}$/i;
export const passwordReg = /^(?!\d+$)(?![a-z]+$)[a-z\d]{8,16}$/i;

export function isNumber(value: unknown): value is number {
  return typeof value === "number" && !Number.isNaN(value);
}

export function verify(value: unknown, pattern?: RegExp): boolean {
  return !isEmpty(value) && pattern !== undefined && String(value).search(pattern) >= 0;
}

export const verifyPhone = isNumber;
export const verifyCode = isNumber;
export const verifyEmail = (value: unknown) => verify(value, emailReg);
export const verifyPassword = (value: unknown) => verify(value, passwordReg);
/** These patterns match characters that are not allowed. */
export const verifyIp = (value: unknown) => verify(value, ipReg);
export const verifyPort = (value: unknown) => verify(value, portReg);

export const verifyHint = {
  overLimit: "获取验证码过于频繁，请稍后再试",
  get fetchFailed() {
    return t("获取验证码失败");
  },
};

const DAY = 24 * 60 * 60 * 1000;
const DEVICE_LIMIT = 70;
const ACCOUNT_LIMIT = 35;

/** Checks the limit before a code is requested. `updateVerifyCodeCount` counts the request afterwards. */
export async function countLimitCheck(
  account: string,
): Promise<{ isOverLimit: true } | { isOverLimit: false; count: number }> {
  const { isOverDeviceLimit, accountCount } = await getVerifyCodeCount(account);
  if (isOverDeviceLimit || accountCount > ACCOUNT_LIMIT) return { isOverLimit: true };
  return { isOverLimit: false, count: accountCount };
}

export async function getVerifyCodeCount(
  account: string,
): Promise<{ isOverDeviceLimit: boolean; accountCount: number }> {
  const record = await readRecord();
  const deviceCount = Object.values(record).reduce((sum, entry) => sum + freshCount(entry), 0);
  return { isOverDeviceLimit: deviceCount > DEVICE_LIMIT, accountCount: freshCount(record[account]) };
}

/** Adds to the stored count, because another window may have requested codes meanwhile. */
export async function updateVerifyCodeCount(account: string, count: number): Promise<void> {
  const record = await readRecord();
  const entry = { date: Date.now(), count: Math.max(count, freshCount(record[account])) + 1 };
  await setWith("verifyCodeRecord", { ...record, [account]: entry });
}

async function readRecord(): Promise<Record<string, VerifyCodeEntry>> {
  return (await getWith("verifyCodeRecord", true)) ?? {};
}

function freshCount(entry: VerifyCodeEntry | undefined): number {
  const age = Date.now() - (entry?.date ?? Number.NaN);
  return entry && age >= 0 && age <= DAY ? entry.count : 0;
}
