import type { UserId } from "../../bridge/ids.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { InstallationSettings, PersonalSettings, SettingsDocument } from "../../bridge/settings.ts";
import type { SettingsChange } from "../../bridge/settingsRequests.ts";

type Item = keyof PersonalSettings;
/** The id of a person is the key of that person's settings. */
type Key = keyof InstallationSettings | UserId;
/** An empty text before the first sign-in. */
type Personal = Partial<PersonalSettings> | "" | undefined;

// Settings of the person who signed in last.

export async function get(reload?: boolean): Promise<Personal> {
  const document = await read(reload);
  return document.lastLoginUserId ? document[document.lastLoginUserId] : "";
}

export async function set(settings: Personal, reload?: boolean): Promise<void> {
  if (settings) await apply({ of: "user", value: settings }, reload);
}

export function del(reload?: boolean): Promise<void> {
  return apply({ of: "user", remove: true }, reload);
}

export async function getItem<Name extends Item>(
  key: Name,
  reload?: boolean,
): Promise<PersonalSettings[Name] | undefined> {
  const settings = await get(reload);
  return settings ? settings[key] : undefined;
}

export function setItem<Name extends Item>(key: Name, value: PersonalSettings[Name], reload?: boolean): Promise<void> {
  return apply({ of: "user", key, value }, reload);
}

export function delItem(key: Item, reload?: boolean): Promise<void> {
  return apply({ of: "user", key, remove: true }, reload);
}

// Settings of the installation.

export async function getWith<Name extends Key>(key: Name, reload?: boolean): Promise<SettingsDocument[Name]> {
  return (await read(reload))[key];
}

export async function setWith<Name extends Key>(
  key: Name,
  value: SettingsDocument[Name],
  reload?: boolean,
): Promise<void> {
  if (key.trim()) await apply({ of: "installation", key, value }, reload);
}

export function delWith(key: Key, reload?: boolean): Promise<void> {
  return apply({ of: "installation", key, remove: true }, reload);
}

function read(reload?: boolean): Promise<SettingsDocument> {
  return ipcInvoke("read_user_setting", reload);
}

/** Both requests are sent at once, so that later changes of this page cannot come between them. */
async function apply(change: SettingsChange, reload?: boolean): Promise<void> {
  await Promise.all([reload && read(reload), ipcInvoke("change_user_setting", change)]);
}
