import { request } from "../../bridge/ipcBridge.ts";
import type { StoredValues } from "./kvname.ts";
import { requestInTime } from "./requestInTime.ts";
import { t } from "./translator.ts";

type StoredKey = keyof StoredValues;

/** Answers whether the value was stored. */
export async function set<Key extends StoredKey>(key: Key, value?: StoredValues[Key]): Promise<boolean> {
  return write(key, value);
}

/** The engine's answer, for callers that say why the value was not stored. */
export const store = <Key extends StoredKey>(key: Key, value: StoredValues[Key]) =>
  requestInTime("features/setValue", { key, value: JSON.stringify(value) });

export function setAsync<Key extends StoredKey>(
  key: Key,
  value?: StoredValues[Key],
  callback: (result: boolean | Error) => void = () => {},
): void {
  write(key, value).then(callback, callback);
}

/**
 * The result is "" if the key does not exist. `raw` values are plain text instead of JSON, as the engine writes them.
 */
export function get(key: string, raw: true): Promise<string>;
export function get<Key extends StoredKey>(key: Key, raw?: false): Promise<StoredValues[Key] | "">;
export async function get(key: string, raw = false): Promise<unknown> {
  const text = await read(key);
  return raw ? text : parse(text);
}

export function getAsync<Key extends StoredKey>(
  key: Key,
  callback: (value: StoredValues[Key] | "" | Error) => void = () => {},
): void {
  read(key)
    .then(parse)
    .then(callback, () => callback(new Error("")));
}

export async function remove(key: StoredKey): Promise<boolean> {
  return write(key);
}

export function removeAsync(key: StoredKey, callback?: (result: boolean | Error) => void): void {
  setAsync(key, undefined, callback);
}

function write(key: string, value: unknown = ""): Promise<boolean> {
  checkKey(key);
  return request("features/setValue", { key, value: JSON.stringify(value) }).then(({ code }) => code === 0);
}

function read(key: string): Promise<string> {
  checkKey(key);
  return request("features/getValue", { key }).then(({ code, data }) => (code === 0 && data.value) || "");
}

function parse(text: string) {
  return text && JSON.parse(text);
}

function checkKey(key: string): void {
  if (!key) throw new Error(t("key 不能为空"));
}
