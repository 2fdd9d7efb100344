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
import type { FileCheck } from "./fileCheck.ts";
import { expectRemains, removeUpload } from "./remains.ts";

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

/** The organisation keeps its name and size, and no longer the file. */
export class Expired extends Error {}

/** In the id of every file that was sent under the safety check. Pages wait for the check's word on these. */
const CHECKED = "!=!=:";

interface TransferOptions {
  report?: Report;
  signal?: AbortSignal;
  /** Sees all of the file on its way. */
  check?: FileCheck;
  /** The last word on a file that has arrived. It throws when nobody may have it. */
  accept?: () => void;
}

/** Copies a file to the organisation, where all who get its message find it. */
export async function upload(
  context: Context,
  path: string,
  name: string,
  { report = () => {}, signal, check, accept = () => {} }: TransferOptions = {},
): Promise<StoredFile> {
  const { organisation, log } = context;
  const file = await open(path);
  const id = randomUUID() + (check ? CHECKED : "");
  const { size } = await file.stat();
  const ended = size > PART ? expectRemains(context, { upload: id }) : () => {};
  try {
    organisation.commit((change) => change.run`INSERT INTO files VALUES (${id}, ${name}, ${size})`);
    const tell = reporter(size, report);
    const bytes = new Uint8Array(PART);
    for (let place = 0, sent = 0; sent < size; place++) {
      const { bytesRead } = await file.read(bytes, 0, PART, sent);
      if (bytesRead === 0) throw new Error("The file has become shorter");
      if (signal?.aborted) throw new Cancelled();
      const part = bytes.subarray(0, bytesRead);
      check?.read(part);
      organisation.commit((change) => change.run`INSERT INTO file_parts VALUES (${id}, ${place}, ${part})`);
      sent += bytesRead;
      tell(sent);
    }
    accept();
    ended();
    return { id, name, size };
  } catch (error) {
    removeUpload(context, id).then(ended, (cause) => log.note(3, `[engine] parts of ${id} stay: ${cause}`));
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
  { report = () => {}, signal, check, accept = () => {}, sparesOthers = false }: DownloadOptions = {},
): Promise<string> {
  mkdirSync(dirname(target), { recursive: true });
  // Not under a longer form of its name: that may be as long as names can be.
  const part = join(dirname(target), `.${randomUUID()}.part`);
  const ended = size > PART ? expectRemains(context, { file: part }) : () => {};
  const file = await open(part, "wx");
  try {
    const tell = reporter(size, report);
    for (let place = 0, loaded = 0; loaded < size; place++) {
      const stored = context.organisation.row<{ bytes: Uint8Array }>`
        SELECT bytes FROM file_parts WHERE file = ${id} AND place = ${place}`;
      if (!stored) throw place === 0 ? new Expired() : new Error(`A part of the file ${id} is missing`);
      check?.read(stored.bytes);
      await file.appendFile(stored.bytes); // `write` takes what fits on a full disk, and calls that success
      if (signal?.aborted) throw new Cancelled();
      loaded += stored.bytes.length;
      tell(loaded);
    }
    await file.close();
    accept();
    // Chosen and taken in one go: another file of this name may have arrived meanwhile.
    const place = sparesOthers ? freePlace(target) : target;
    renameSync(part, place);
    return place;
  } catch (error) {
    await file.close().catch(() => {});
    await rm(part, { force: true });
    throw error;
  } finally {
    ended();
  }
}

interface DownloadOptions extends TransferOptions {
  /** Takes a similar name when there is a file of this one. */
  sparesOthers?: boolean;
}

const MEASURED_MS = 1000;
const REPORTED_EVERY_MS = 100;

/** Tells how far a transfer is, no oftener than anybody can see, and how much of it was done in the last second. */
export function reporter(total: number, report: Report): (current: number) => void {
  const marks = [{ current: 0, at: performance.now() }];
  let progressCounter = 0;
  return (current) => {
    progressCounter += 1;
    const now = performance.now();
    if (progressCounter > 1 && now - marks.at(-1)!.at < REPORTED_EVERY_MS) return;
    while (marks.length > 1 && now - marks[1]!.at >= MEASURED_MS) marks.shift();
    const [base] = marks;
    report({
      current,
      total,
      currentTransferBaseValue: base!.current,
      transferTime: now - base!.at,
      progressCounter,
    });
    marks.push({ current, at: now });
    // Before the first part nothing was on its way.
    if (marks[0]!.current === 0) marks.shift();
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
export function addFile(organisation: Writer, name: string, bytes: Uint8Array, id = randomUUID() as string): string {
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
