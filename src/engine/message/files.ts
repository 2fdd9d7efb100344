import { createHash, randomUUID } from "node:crypto";
import { createReadStream, mkdirSync } from "node:fs";
import { stat } from "node:fs/promises";
import { basename, dirname, extname } from "node:path";
import type { FileFindings } from "../../bridge/message.ts";
import { CHECKED_FILE } from "../../common/codes/message.ts";
import { hasContent, isPlainName, placeIn } from "../../fileSystem/places.ts";
import type { Report } from "../../fileSystem/progress.ts";
import { writeWhole } from "../../fileSystem/wholeFile.ts";
import type { Context } from "../context.ts";
import type { Reader, Writer } from "../data/database.ts";
import { driveFile, readableDriveFile } from "../drive/files.ts";
import { plainName } from "../names.ts";
import { pictureFile } from "../profile/pictures.ts";
import { isCheckOn } from "./fileCheck.ts";
import { placeOf, stateOf } from "./filePlaces.ts";
import { moveFile, PART } from "./moving.ts";
import { expectRemains, removeUpload } from "./remains.ts";

export interface StoredFile {
  id: string;
  name: string;
  size: number;
}

interface TransferOptions {
  report?: Report;
  signal?: AbortSignal;
  /** Called with the result of the safety check when the file is complete. Throws if nobody may have it. */
  accept?: (findings: FileFindings | undefined) => void;
}

/** Uploads a file into the organisation's file. Fails if somebody writes into it meanwhile: half of each would arrive. */
export async function upload(
  context: Context,
  path: string,
  name: string,
  { accept = () => {}, ...options }: TransferOptions = {},
): Promise<StoredFile> {
  const { organisation, log } = context;
  const before = await stat(path);
  const { size } = before;
  const id = randomUUID() + (isCheckOn(organisation) ? CHECKED_FILE : "");
  const ended = isLong(size) ? expectRemains(context, { upload: id }) : () => {};
  try {
    organisation.commit((change) => change.run`INSERT INTO files (id, name, size) VALUES (${id}, ${name}, ${size})`);
    const findings = await moveFile(organisation, { way: "in", id, path, size, name }, options);
    if (stateOf(await stat(path)) !== stateOf(before)) throw new Error("The file has changed while it was sent");
    accept(findings);
    ended();
    return { id, name, size };
  } catch (error) {
    removeUpload(context, id).then(ended, (cause) => log.note(3, `[engine] parts of ${id} stay: ${cause}`));
    throw error;
  }
}

/** Downloads a file and returns its path. It gets its name only when it is complete. */
export async function download(
  context: Context,
  { id, size, name }: StoredFile,
  target: string,
  { accept = () => {}, sparesOthers = false, ...options }: DownloadOptions = {},
): Promise<string> {
  mkdirSync(dirname(target), { recursive: true });
  let ended = () => {};
  const write = async (path: string) => {
    if (isLong(size)) ended = expectRemains(context, { file: path });
    accept(await moveFile(context.organisation, { way: "out", id, path, size, name }, options));
  };
  return writeWhole(target, write, { sparesOthers }).finally(() => ended());
}

/** Files of a single part leave nothing behind when they are interrupted. */
const isLong = (size: number) => size > PART;

interface DownloadOptions extends TransferOptions {
  /** Adds a number to the name if there is such a file already. */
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

/** Stores a file that the program has made. */
export function addFile(organisation: Writer, name: string, bytes: Uint8Array, id = randomUUID() as string): string {
  organisation.run`INSERT INTO files (id, name, size) VALUES (${id}, ${name}, ${bytes.length})`;
  organisation.run`INSERT INTO file_parts (file, place, bytes) VALUES (${id}, 0, ${bytes})`;
  return id;
}

/**
 * The file, if this person may have it. Whoever has a message has its files, but for files of the drive their access is
 * checked each time. One whose id cannot be the name of a folder was not stored by a client, and nobody gets it.
 */
export function fileFor(context: Context, id: string): StoredFile | undefined {
  const found = readableFile(context, id);
  return found && isPlainName(found.id) ? found : undefined;
}

function readableFile({ organisation, me }: Context, id: string): StoredFile | undefined {
  if (!driveFile(organisation, id)) return storedFile(organisation, id);
  const readable = readableDriveFile(organisation, me, id);
  return readable && { id: readable.file, name: readable.name, size: readable.size };
}

/**
 * Path of the file on this machine, or the empty text. `asSent`: without the changes that the person has made to it since.
 */
export function localFile(context: Context, id: string, asSent = false): string {
  const stored = fileFor(context, id);
  if (!stored) return pictureFile(context, id);
  const place = placeOf(context, id, asSent);
  if (place) return place;
  const cached = asSent ? sentPlace(context, stored) : cachePlace(context, stored);
  return hasContent(cached) ? cached : "";
}

/** A smaller copy of a picture. */
export function thumbnailPlace({ dataDir, me }: Context, id: string): string {
  return placeIn(dataDir, "people", me, "thumbnails", `${safeName(id)}.webp`);
}

export function cachePlace({ dataDir, me }: Context, { id, name }: StoredFile): string {
  return placeIn(dataDir, "people", me, "files", id, safeName(name));
}

/** For a copy of what was sent, when the person has gone on working with their own file. */
export function sentPlace({ dataDir, me }: Context, { id, name }: StoredFile): string {
  return placeIn(dataDir, "people", me, "sent", id, safeName(name));
}

/** In bytes. File systems allow 255, so there is room for a number. */
const LONGEST_NAME = 240;
const LONGEST_EXTENSION = 20;

/** Makes a valid file name of a name from other people. It cannot lead to another folder. */
export function safeName(name: string): string {
  const safe = basename(plainName(name).replaceAll("\\", "_"));
  if (/^\.*$/.test(safe)) return "file";
  const end = extname(safe);
  const extension = end.length > LONGEST_EXTENSION ? "" : end;
  const stem = [...basename(safe, extension)];
  while (Buffer.byteLength(stem.join("") + extension) > LONGEST_NAME) stem.pop();
  return stem.join("") + extension;
}
