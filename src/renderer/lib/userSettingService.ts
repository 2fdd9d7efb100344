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

/** Whether the person may go on without a mobile number. Without an id: who signed in last. */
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

/** The order matters: the second record belongs to whom the first one names. */
export async function setLastUser({ userId }: { userId: UserId }): Promise<void> {
  // What cannot be stored now holds all the same, and is stored with the next change: it keeps nobody out.
  await setWith("lastLoginUserId", userId, true).catch(() => {});
  await setItem("userInfo", { userId }).catch(() => {});
}

export async function getLastUser(): Promise<UserRecord | undefined> {
  const userInfo = await getItem("userInfo");
  return userInfo && userPool.getByUserId(userInfo.userId);
}
