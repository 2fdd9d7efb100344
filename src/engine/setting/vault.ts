import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const CIPHER = "aes-256-gcm";
const KEY_LENGTH = 32;
const NONCE_LENGTH = 12;
const TAG_LENGTH = 16;

/**
 * Encrypts a secret for the store. The key is in a separate file that only this user can read, so a copy of the store
 * alone reveals nothing. Whoever can read the whole data folder can decrypt it.
 */
export function encryptSecret(dataDir: string, secret: string): string {
  const nonce = randomBytes(NONCE_LENGTH);
  const cipher = createCipheriv(CIPHER, keyOf(dataDir), nonce);
  const text = Buffer.concat([cipher.update(secret, "utf8"), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), text]).toString("base64");
}

/** Throws if it was encrypted with another key. */
export function decryptSecret(dataDir: string, sealed: string): string {
  const bytes = Buffer.from(sealed, "base64");
  const decipher = createDecipheriv(CIPHER, keyOf(dataDir), bytes.subarray(0, NONCE_LENGTH));
  decipher.setAuthTag(bytes.subarray(NONCE_LENGTH, NONCE_LENGTH + TAG_LENGTH));
  const text = bytes.subarray(NONCE_LENGTH + TAG_LENGTH);
  return Buffer.concat([decipher.update(text), decipher.final()]).toString("utf8");
}

function keyOf(dataDir: string): Buffer {
  const file = join(dataDir, "engine.key");
  const known = existsSync(file) && readFileSync(file);
  if (known && known.length === KEY_LENGTH) return known;
  // A key file that was cut short is useless: a new key is made.
  const key = randomBytes(KEY_LENGTH);
  writeFileSync(`${file}.part`, key, { mode: 0o600 });
  renameSync(`${file}.part`, file);
  return key;
}
