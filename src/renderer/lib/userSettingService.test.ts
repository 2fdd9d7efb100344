import { beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import type { GeneralSetting, PersonalSettings, SettingsDocument } from "../../bridge/settings.ts";
import { isSetAutoLogin, isSkipedBind, setLastUser } from "./userSettingService.ts";

const ANN = "7" as UserId;
const BOB = "8" as UserId;
let document: SettingsDocument;

vi.mock("./userSetting.ts", () => ({
  getItem: async (key: keyof PersonalSettings) => document[document.lastLoginUserId!]?.[key],
  setItem: async (key: keyof PersonalSettings, value: unknown) => {
    const id = document.lastLoginUserId!;
    document[id] = { ...document[id], [key]: value };
  },
  getWith: async (key: UserId) => document[key],
  setWith: async (key: string, value: unknown) => {
    document = { ...document, [key]: value };
  },
}));

beforeEach(() => {
  document = { lastLoginUserId: ANN };
});

test.each<[Partial<GeneralSetting> | undefined, boolean]>([
  [undefined, true],
  [{}, true],
  [{ isAutoLogin: false }, false],
])("general setting %j", async (general, autoLogin) => {
  document[ANN] = { OperationGeneralSetting: general };
  expect(await isSetAutoLogin()).toBe(autoLogin);
});

test.each<[unknown, boolean]>([
  [true, true],
  ["true", true],
  [1, false],
  ["1", false],
  [undefined, false],
])("stored as %j, binding a number is skipped: %s", async (stored, expected) => {
  Object.assign(document, { [ANN]: { isNocheckMobile: stored } });
  expect(await isSkipedBind()).toBe(expected);
  expect(await isSkipedBind(ANN)).toBe(expected);
  expect(await isSkipedBind(BOB)).toBe(false);
});

test("the stored record is that of the person who signs in, not of the one before", async () => {
  await setLastUser({ userId: BOB });
  expect(document).toEqual({ lastLoginUserId: BOB, [BOB]: { userInfo: { userId: BOB } } });
});
