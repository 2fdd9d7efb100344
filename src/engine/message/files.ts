import { createHash, randomUUID } from "node:crypto";
import { createReadStream, existsSync, mkdirSync, renameSync } from "node:fs";
import { rm, stat } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import type { FileFindings } from "../../bridge/message.ts";
import { freePlace, hasContent } from "../../fileSystem/places.ts";
import type { Report } from "../../fileSystem/progress.ts";
import type { Context } from "../context.ts";
import type { Reader, Writer } from "../data/database.ts";
import { driveFile, readableDriveFile } from "../drive/files.ts";
import { plainName } from "../names.ts";
import { pictureFile } from "../profile/pictures.ts";
import { isCheckOn } from "./fileCheck.ts";
import { moveFile, PART } from "./moving.ts";
import { expectRemains, removeUpload } from "./remains.ts";

export interface StoredFile {
  id: string;
  name: string;
  size: number;
}

/** In the id of every file that was sent under the safety check. Pages wait for the check's word on these. */
const CHECKED = "!=!=:";

interface TransferOptions {
  report?: Report;
  signal?: AbortSignal;
  /** The last word on a file that has arrived, by what the safety check has found. It throws when nobody may have it. */
  accept?: (findings: FileFindings | undefined) => void;
}

/** Copies a file to the organisation, where all who get its message find it. */
export async function upload(
  context: Context,
  path: string,
  name: string,
  { accept = () => {}, ...options }: TransferOptions = {},
): Promise<StoredFile> {
  const { organisation, log } = context;
  const { size } = await stat(path);
  const id = randomUUID() + (isCheckOn(organisation) ? CHECKED : "");
  const ended = isLong(size) ? expectRemains(context, { upload: id }) : () => {};
  try {
    organisation.commit((change) => change.run`INSERT INTO files (id, name, size) VALUES (${id}, ${name}, ${size})`);
    accept(await moveFile(organisation, { way: "in", id, path, size, name }, options));
    ended();
    return { id, name, size };
  } catch (error) {
    removeUpload(context, id).then(ended, (cause) => log.note(3, `[engine] parts of ${id} stay: ${cause}`));
    throw error;
  }
}

/** Under its own name only when complete. Answers where it lies then. */
export async function download(
  context: Context,
  { id, size, name }: StoredFile,
  target: string,
  { accept = () => {}, sparesOthers = false, ...options }: DownloadOptions = {},
): Promise<string> {
  mkdirSync(dirname(target), { recursive: true });
  // Not under a longer form of its name: that may be as long as names can be.
  const part = join(dirname(target), `.${randomUUID()}.part`);
  const ended = isLong(size) ? expectRemains(context, { file: part }) : () => {};
  try {
    accept(await moveFile(context.organisation, { way: "out", id, path: part, size, name }, options));
    // Chosen and taken in one go: another file of this name may have arrived meanwhile.
    const place = sparesOthers ? freePlace(target) : target;
    renameSync(part, place);
    return place;
  } catch (error) {
    await rm(part, { force: true });
    throw error;
  } finally {
    ended();
  }
}

/** A file of one part is too quick to leave remains. */
const isLong = (size: number) => size > PART;

interface DownloadOptions extends TransferOptions {
  /** Takes a similar name when there is a file of this one. */
  sparesOthers?: boolean;
}

export function storedFile(organisation: Reader, id: string): StoredFile | undefined {
  return organisation.row<StoredFile>`SELECT id, name, size FROM files WHERE id = ${id}`;
}

export async function contentHash(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const part of createReadStream(path)) hash.update(part);
  return hash.digest("base64url");
}

/** For files made by code. */
export function addFile(organisation: Writer, name: string, bytes: Uint8Array, id = randomUUID() as string): string {
  organisation.run`INSERT INTO files (id, name, size) VALUES (${id}, ${name}, ${bytes.length})`;
  organisation.run`INSERT INTO file_parts (file, place, bytes) VALUES (${id}, 0, ${bytes})`;
  return id;
}

/**
 * What this person may have the bytes of. Whoever has a message has its file, but not one that it carries from the drive:
 * there the right is asked each time.
 */
export function fileFor({ organisation, me }: Context, id: string): StoredFile | undefined {
  if (!driveFile(organisation, id)) return storedFile(organisation, id);
  const readable = readableDriveFile(organisation, me, id);
  return readable && { id: readable.file, name: readable.name, size: readable.size };
}

/** Where this file lies on this machine, or the empty text. */
export function localFile(context: Context, id: string): string {
  const { installation } = context;
  const stored = fileFor(context, id);
  if (!stored) return pictureFile(context, id);
  const kept = installation.row<{ path: string }>`SELECT path FROM local_files WHERE file = ${id}`;
  if (kept && existsSync(kept.path)) return kept.path;
  const cached = cachePlace(context, stored);
  return hasContent(cached) ? cached : "";
}

export function keepPlace({ installation }: Context, id: string, path: string): void {
  installation.run`INSERT OR REPLACE INTO local_files VALUES (${id}, ${path})`;
}

/** A smaller copy of a picture. */
export function thumbnailPlace({ dataDir, me }: Context, id: string): string {
  return join(dataDir, "people", me, "thumbnails", `${safeName(id)}.webp`);
}

/** Names come from other people: none may lead out of the folder. */
export function cachePlace({ dataDir, me }: Context, { id, name }: StoredFile): string {
  return join(dataDir, "people", me, "files", id, safeName(name));
}

/** In bytes. File systems take 255: there is room left for a number behind it. */
const LONGEST_NAME = 240;
const LONGEST_EXTENSION = 20;

/** Names come from other people: this one leads nowhere, and every file system takes it. */
export function safeName(name: string): string {
  const safe = basename(plainName(name).replaceAll("\\", "_"));
  if (/^\.*$/.test(safe)) return "file";
  const end = extname(safe);
  const extension = end.length > LONGEST_EXTENSION ? "" : end;
  const stem = [...basename(safe, extension)];
  while (Buffer.byteLength(stem.join("") + extension) > LONGEST_NAME) stem.pop();
  return stem.join("") + extension;
}
