import { extname } from "node:path";
import type { Reader } from "../data/database.ts";
import type { StoredFile } from "../message/files.ts";
import type { Reply } from "./visit.ts";

/** Only these types are served: other files could contain scripts, which would run with the rights of the site. */
const TYPES: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
};

export function pictureIn(organisation: Reader, { id, name }: Pick<StoredFile, "id" | "name">): Reply | undefined {
  const type = TYPES[extname(name).toLowerCase()];
  if (!type) return undefined;
  const parts = organisation.rows<{ bytes: Uint8Array }>`
    SELECT bytes FROM file_parts WHERE file = ${id} ORDER BY place`;
  const headers = { "Content-Type": type, "Cache-Control": "private, max-age=86400" };
  return { headers, body: Buffer.concat(parts.map(({ bytes }) => bytes)) };
}
