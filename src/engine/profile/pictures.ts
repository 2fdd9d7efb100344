import { randomUUID } from "node:crypto";
import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { hasContent, placeIn } from "../../fileSystem/places.ts";
import type { Context } from "../context.ts";
import type { Writer } from "../data/database.ts";

const TYPES = ["png", "svg"] as const;

/** Copies the picture with this address to this machine and returns its path, or the empty text if there is none. */
export function pictureFile(
  { organisation, dataDir }: Pick<Context, "organisation" | "dataDir">,
  address: string,
): string {
  const picture = organisation.row<{ type: string }>`SELECT type FROM pictures WHERE address = ${address}`;
  if (!picture || !TYPES.some((type) => type === picture.type)) return "";
  const folder = folderOf(dataDir);
  const file = placeIn(folder, `${address.replace(/\W/g, "-")}.${picture.type}`);
  if (hasContent(file)) return file;
  const { bytes } = organisation.row<{ bytes: Uint8Array }>`SELECT bytes FROM pictures WHERE address = ${address}`!;
  mkdirSync(folder, { recursive: true });
  // Renamed when it is complete: pages may load it at any time.
  const part = placeIn(folder, randomUUID());
  writeFileSync(part, bytes);
  renameSync(part, file);
  return file;
}

/** Each picture gets a new address, because clients cache pictures by their address. */
export function addPicture(organisation: Writer, type: (typeof TYPES)[number], bytes: Uint8Array): string {
  const address = `picture:${randomUUID()}`;
  organisation.run`INSERT INTO pictures (address, type, bytes) VALUES (${address}, ${type}, ${bytes})`;
  return address;
}

/** Deletes a picture that nobody uses any more. */
export function removePicture(organisation: Writer, address: string): void {
  organisation.run`
    DELETE FROM pictures WHERE address = ${address} AND NOT EXISTS (SELECT 1 FROM people WHERE avatar = ${address})`;
}

/** Deletes all pictures on this machine: they would show whom the last person knew. */
export function removePictures(dataDir: string): void {
  rmSync(folderOf(dataDir), { recursive: true, force: true });
}

function folderOf(dataDir: string): string {
  return join(dataDir, "pictures");
}
