import { createHash, randomUUID } from "node:crypto";
import { createReadStream, existsSync, mkdirSync, renameSync } from "node:fs";
import { open, rm } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import type { FileTransfer } from "../../bridge/pushes.ts";
import type { Context } from "../context.ts";
import type { Reader, Writer } from "../data/database.ts";
import { hasContent } from "../data/mending.ts";
import { plainName } from "../names.ts";
import { pictureFile } from "../profile/pictures.ts";
import { expectRemains, removeRemains } from "./remains.ts";

/** Other commands and clients come between two parts. A file of one part is too quick to leave remains. */
const PART = 1024 * 1024;

export interface StoredFile {
  id: string;
  name: string;
  size: number;
}

/** How far a transfer is. */
export type Progress = Pick<
  FileTransfer,
  "current" | "total" | "currentTransferBaseValue" | "transferTime" | "progressCounter"
>;

export type Report = (progress: Progress) => void;

export class Cancelled extends Error {}

/** Copies a file to the organisation, where all who get its message find it. */
export async function upload(
  context: Context,
  path: string,
  name: string,
  { report = () => {}, signal }: { report?: Report; signal?: AbortSignal } = {},
): Promise<StoredFile> {
  const { organisation } = context;
  const file = await open(path);
  const id = randomUUID();
  try {
    const { size } = await file.stat();
    const ended = size > PART ? expectRemains(context, { upload: id }) : undefined;
    organisation.commit((change) => change.run`INSERT INTO files VALUES (${id}, ${name}, ${size})`);
    const tell = reporter(size, report);
    const bytes = new Uint8Array(PART);
    for (let place = 0, sent = 0; sent < size; place++) {
      const { bytesRead } = await file.read(bytes, 0, PART, sent);
      if (bytesRead === 0) throw new Error("The file has become shorter");
      if (signal?.aborted) throw new Cancelled();
      organisation.commit(
        (change) => change.run`INSERT INTO file_parts VALUES (${id}, ${place}, ${bytes.subarray(0, bytesRead)})`,
      );
      sent += bytesRead;
      tell(sent);
    }
    ended?.();
    return { id, name, size };
  } catch (error) {
    removeRemains(context, { upload: id });
    throw error;
  } finally {
    await file.close();
  }
}

/** Under its own name only when complete. Answers where it lies then. */
export async function download(
  context: Context,
  { id, size }: StoredFile,
  target: string,
  { report = () => {}, signal, sparesOthers = false }: DownloadOptions = {},
): Promise<string> {
  mkdirSync(dirname(target), { recursive: true });
  const part = `${target}.${randomUUID()}.part`;
  const ended = size > PART ? expectRemains(context, { file: part }) : undefined;
  const file = await open(part, "wx");
  try {
    const tell = reporter(size, report);
    for (let place = 0, loaded = 0; loaded < size; place++) {
      const stored = context.organisation.row<{ bytes: Uint8Array }>`
        SELECT bytes FROM file_parts WHERE file = ${id} AND place = ${place}`;
      if (!stored) throw new Error(`A part of the file ${id} is missing`);
      await file.appendFile(stored.bytes); // `write` takes what fits on a full disk, and calls that success
      if (signal?.aborted) throw new Cancelled();
      loaded += stored.bytes.length;
      tell(loaded);
    }
    await file.close();
    // Chosen and taken in one go: another file of this name may have arrived meanwhile.
    const place = sparesOthers ? freePlace(target) : target;
    renameSync(part, place);
    ended?.();
    return place;
  } catch (error) {
    await file.close().catch(() => {});
    await rm(part, { force: true });
    throw error;
  }
}

interface DownloadOptions {
  report?: Report;
  signal?: AbortSignal;
  /** Takes a similar name when there is a file of this one. */
  sparesOthers?: boolean;
}

export function reporter(total: number, report: Report): (current: number) => void {
  let progressCounter = 0;
  let base = 0;
  let since = performance.now();
  return (current) => {
    const now = performance.now();
    progressCounter += 1;
    report({ current, total, currentTransferBaseValue: base, transferTime: now - since, progressCounter });
    [base, since] = [current, now];
  };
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
export function addFile(organisation: Writer, name: string, bytes: Uint8Array): string {
  const id = randomUUID();
  organisation.run`INSERT INTO files VALUES (${id}, ${name}, ${bytes.length})`;
  organisation.run`INSERT INTO file_parts VALUES (${id}, 0, ${bytes})`;
  return id;
}

/** Where this file lies on this machine, or the empty text. */
export function localFile(context: Context, id: string): string {
  const { installation, organisation } = context;
  const kept = installation.row<{ path: string }>`SELECT path FROM local_files WHERE file = ${id}`;
  if (kept && existsSync(kept.path)) return kept.path;
  const stored = storedFile(organisation, id);
  const cached = stored && cachePlace(context, stored);
  if (cached && hasContent(cached)) return cached;
  return stored ? "" : pictureFile(context, id);
}

export function keepPlace({ installation }: Context, id: string, path: string): void {
  installation.run`INSERT OR REPLACE INTO local_files VALUES (${id}, ${path})`;
}

/** Names come from other people: none may lead out of the folder. */
export function cachePlace({ dataDir, me }: Context, { id, name }: StoredFile): string {
  return join(dataDir, "people", me, "files", id, safeName(name));
}

/** This one, or a similar name when there is a file. */
export function freePlace(wanted: string): string {
  const extension = extname(wanted);
  const stem = join(dirname(wanted), basename(wanted, extension));
  let place = wanted;
  for (let count = 1; existsSync(place); count++) place = `${stem}(${count})${extension}`;
  return place;
}

export function safeName(name: string): string {
  const safe = basename(plainName(name).replaceAll("\\", "_"));
  return /^\.*$/.test(safe) ? "file" : safe;
}
