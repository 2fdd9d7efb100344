import type { UserId } from "../../bridge/ids.ts";
import type { UserRecord } from "../../bridge/people.ts";
import type { GeneralSetting, PersonalSettings } from "../../bridge/settings.ts";
import { userPool } from "./userPool.ts";
import { getItem, getWith, setItem, setWith } from "./userSetting.ts";

export async function getGeneralSetting(): Promise<Partial<GeneralSetting>> {
  return (await getItem("OperationGeneralSetting")) ?? {};
}

export async function isSetAutoLogin(): Promise<boolean> {
  return (await getGeneralSetting()).isAutoLogin ?? true;
}

export const canAutoLoginBySetting = isSetAutoLogin;

/** Whether the person may skip adding a phone number. Without an id, the person who signed in last. */
export async function isSkipedBind(userId?: UserId): Promise<boolean> {
  const isSkiped = userId ? (await getWith(userId))?.isNocheckMobile : await getItem("isNocheckMobile");
  return isSkiped === true || isSkiped === "true";
}

export function setSkipedBind(value: PersonalSettings["isNocheckMobile"]): Promise<void> {
  return setItem("isNocheckMobile", value);
}

export function getLastUserId(): Promise<UserId | undefined> {
  return getWith("lastLoginUserId");
}

export function setLastUserId(id: UserId): Promise<void> {
  return setWith("lastLoginUserId", id);
}

/** In this order, because the second value is stored for the person that the first one names. */
export async function setLastUser({ userId }: { userId: UserId }): Promise<void> {
  // A value that cannot be stored now is used all the same, and stored with the next change. The sign-in must not fail.
  await setWith("lastLoginUserId", userId, true).catch(() => {});
  await setItem("userInfo", { userId }).catch(() => {});
}

export async function getLastUser(): Promise<UserRecord | undefined> {
  const userInfo = await getItem("userInfo");
  return userInfo && userPool.getByUserId(userInfo.userId);
}
