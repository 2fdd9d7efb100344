import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { VersionData } from "../bridge/update.ts";

/**
 * Whether a file has the size and checksum of the offered package, as far as the offer names them. Throws if there is
 * no file.
 */
export async function isOfferedPackage(
  file: string,
  { fileSize, sha256 }: Pick<VersionData, "fileSize" | "sha256">,
): Promise<boolean> {
  const { size } = await stat(file);
  if (Number(fileSize) && size !== Number(fileSize)) return false;
  return !sha256 || (await hashOf(file)) === sha256.toLowerCase();
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const bytes of createReadStream(path)) hash.update(bytes);
  return hash.digest("hex");
}
