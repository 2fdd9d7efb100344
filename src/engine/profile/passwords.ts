import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import { PASSWORD_LENGTH } from "../../common/limits.ts";

const KEY_LENGTH = 32;
const scryptLater = promisify<string, string, number, Buffer>(scrypt);
/** Converted to text, because an error about a wrong type would contain the password and be logged. */
const derive = (password: string, salt: string) => scryptLater(String(password), salt, KEY_LENGTH);

/** Returns salt and derived key. The password itself is not stored. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16).toString("hex");
  return `${salt}:${(await derive(password, salt)).toString("hex")}`;
}

export async function isPassword(typed: string, stored: string): Promise<boolean> {
  const [salt = "", key = ""] = stored.split(":");
  return timingSafeEqual(await derive(typed, salt), Buffer.from(key, "hex"));
}

export function fitsRule(password: string, isStrict: boolean): boolean {
  const hasAll = /\d/.test(password) && /[A-Za-z]/.test(password);
  const isLongEnough = password.length >= PASSWORD_LENGTH.least && password.length <= PASSWORD_LENGTH.most;
  return isLongEnough && hasAll && (!isStrict || /[^\dA-Za-z\s]/.test(password));
}
