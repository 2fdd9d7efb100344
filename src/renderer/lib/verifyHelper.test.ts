import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { VerifyCodeEntry } from "../../bridge/settings.ts";
import {
  agencyNameReg,
  agencyNameRegReplace,
  countLimitCheck,
  ipReg,
  phoneReg,
  updateVerifyCodeCount,
  verify,
  verifyEmail,
  verifyIp,
  verifyPassword,
  verifyPhone,
  verifyPort,
} from "./verifyHelper.ts";

const HOUR = 60 * 60 * 1000;
const PHONE = "13812345678";
let record: Record<string, VerifyCodeEntry> | undefined;

vi.mock("./userSetting.ts", () => ({
  getWith: async () => record,
  setWith: async (_: string, value: typeof record) => {
    record = value;
  },
}));

beforeEach(() => {
  record = undefined;
  vi.useFakeTimers({ now: 1_000 * HOUR });
});

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ["a phone number", phoneReg, "+86 138-1234", "861381234"],
  ["an address", ipReg, "im-1.example.com:80/中", "im-1.example.com80"],
  ["an organisation", agencyNameReg, "ab_C-1 ", "abC1"],
  ["a domain", agencyNameRegReplace, " a b\t", "ab"],
])("the remaining checks for %s", (_, pattern, typed, expected) => {
  expect(typed.replace(pattern, "")).toBe(expected);
});

test.each([
  ["a.b_c1@mail.example.com", true],
  ["a@b.cn", true],
  ["a..b@example.com", false],
  ["a.@example.com", false],
  ["a@_example.com", false],
  ["a@example.info", false],
  ["a-b@example.com", false],
  ["a|b@example.com", false],
  ["a@example.com ", false],
  ["", false],
])("%j is a mail address: %s", (text, expected) => {
  expect(verifyEmail(text)).toBe(expected);
});

test.each([
  ["abcd1234", true],
  ["abcdefgh", false],
  ["12345678", false],
  ["abc1234", false],
  ["abcdefgh123456789", false],
  ["abcd123!", false],
])("%s is a password: %s", (text, expected) => {
  expect(verifyPassword(text)).toBe(expected);
});

test("repeated checks give the same result", () => {
  expect([verifyIp("a:b"), verifyIp("a:b"), verifyIp("a.b")]).toEqual([true, true, false]);
  expect([verifyPort("80a"), verifyPort("80a"), verifyPort(80)]).toEqual([true, true, false]);
});

test("an empty value is refused, and so is a missing rule", () => {
  expect([verify("", /^$/), verify("a"), verifyPhone(Number.NaN), verifyPhone(PHONE)]).toEqual([
    false,
    false,
    false,
    false,
  ]);
});

async function askForCode(account: string): Promise<boolean> {
  const check = await countLimitCheck(account);
  if (check.isOverLimit) return false;
  await updateVerifyCodeCount(account, check.count);
  return true;
}

test("a phone number gets 36 codes until it has paused for a day", async () => {
  for (let request = 1; request <= 36; request++) {
    expect(await askForCode(PHONE)).toBe(true);
    vi.advanceTimersByTime(HOUR);
  }
  expect(await askForCode(PHONE)).toBe(false);
  vi.advanceTimersByTime(23 * HOUR);
  expect(await askForCode(PHONE)).toBe(false);
  vi.advanceTimersByTime(1);
  expect(await countLimitCheck(PHONE)).toEqual({ isOverLimit: false, count: 0 });
});

test("a device gets 71 codes for all numbers together", async () => {
  for (let request = 1; request <= 71; request++) {
    expect(await askForCode(`1381234567${request % 3}`)).toBe(true);
  }
  expect(await askForCode("a@example.com")).toBe(false);
});

test("requests of two windows at the same time are both counted", async () => {
  const [first, second] = await Promise.all([countLimitCheck(PHONE), countLimitCheck(PHONE)]);
  expect([first, second]).toEqual(Array(2).fill({ isOverLimit: false, count: 0 }));
  await updateVerifyCodeCount("a@example.com", 0);
  await updateVerifyCodeCount(PHONE, 0);
  await updateVerifyCodeCount(PHONE, 0);
  expect(record?.[PHONE]?.count).toBe(2);
  expect(record?.["a@example.com"]?.count).toBe(1);
});
