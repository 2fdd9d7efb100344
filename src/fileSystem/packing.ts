import { open, readdir, stat } from "node:fs/promises";
import { basename, join, relative } from "node:path";
import { crc32 } from "node:zlib";
import { Cancelled, type Report, reporter } from "./progress.ts";

/** Limits of the ZIP format without its 64-bit extension. */
const MOST_ENTRIES = 0xffff;
const MOST_BYTES = 0xffff_ffff;

/** Exceeds these limits. */
export class TooLarge extends Error {}

interface Entry {
  path: string;
  /** The path inside the package. Folders end with a slash. */
  name: Buffer;
  isFile: boolean;
  size: number;
  changed: Date;
}

interface Packed {
  /** How many links were left out. */
  linkCount: number;
  /** Somebody has written into a file meanwhile, which may be half old and half new in the package. */
  hasChanged: boolean;
}

/**
 * Packs a folder into a ZIP file. Links are left out, because they may lead to files that nobody wants to send. Nothing
 * is compressed: such folders mostly contain pictures and office files, which are compressed already.
 */
export async function pack(folder: string, target: string, report: Report, signal: AbortSignal): Promise<Packed> {
  const { entries, linkCount } = await entriesIn(folder, signal);
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  if (total > MOST_BYTES) throw new TooLarge(`${total} bytes`);
  const tell = reporter(total, report);
  await using file = await open(target, "w");
  const directory: Buffer[] = [];
  const buffer = Buffer.allocUnsafe(1 << 20);
  let [end, packed] = [0, 0];
  let hasChanged = false;
  for (const entry of entries) {
    if (signal.aborted) throw new Cancelled();
    const start = end;
    end += localHeader(entry, 0, 0).length;
    let [sum, size] = [0, 0];
    let isWritten = false;
    for await (const part of partsOf(entry, buffer)) {
      if (signal.aborted) throw new Cancelled();
      sum = crc32(part, sum);
      // A small file is written at once with its header, which has to know the sum.
      isWritten = part.length === entry.size;
      await (isWritten
        ? file.writev([localHeader(entry, sum, part.length), part], start)
        : file.writev([part], end + size));
      size += part.length;
      tell(packed + size);
    }
    if (!isWritten) await file.writev([localHeader(entry, sum, size)], start);
    hasChanged ||= await isChanged(entry);
    directory.push(directoryHeader(entry, sum, size, start));
    end += size;
    packed += size;
  }
  const listing = Buffer.concat(directory);
  const count = short(entries.length);
  await file.writev([listing, long(0x06054b50), long(0), count, count, long(listing.length), long(end), short(0)], end);
  return { linkCount, hasChanged };
}

async function isChanged({ path, isFile, size, changed }: Entry): Promise<boolean> {
  if (!isFile) return false;
  const now = await stat(path);
  return now.size !== size || now.mtime.getTime() !== changed.getTime();
}

/** All parts stand in the same buffer: one for each file would take most of the time where there are many small ones. */
async function* partsOf({ path, size }: Entry, buffer: Buffer): AsyncGenerator<Buffer> {
  if (size === 0) return;
  await using file = await open(path);
  for (let left = size; left > 0; ) {
    const { bytesRead } = await file.read(buffer, 0, Math.min(left, buffer.length));
    if (bytesRead === 0) return; // it has become shorter
    yield buffer.subarray(0, bytesRead);
    left -= bytesRead;
  }
}

/** Reads one folder after the other, so that it can be cancelled in between. */
async function entriesIn(folder: string, signal: AbortSignal): Promise<{ entries: Entry[]; linkCount: number }> {
  const entries: Entry[] = [];
  let linkCount = 0;
  const folders = [folder];
  for (const parent of folders) {
    if (signal.aborted) throw new Cancelled();
    const all = await readdir(parent, { withFileTypes: true });
    linkCount += all.filter((one) => one.isSymbolicLink()).length;
    const inside = all.filter((one) => one.isFile() || one.isDirectory());
    if (entries.length + inside.length > MOST_ENTRIES) throw new TooLarge(`More than ${MOST_ENTRIES} files`);
    const found = inside.map(async (one): Promise<Entry> => {
      const path = join(parent, one.name);
      const { size, mtime: changed } = await stat(path);
      const isFile = one.isFile();
      const name = join(basename(folder), relative(folder, path)) + (isFile ? "" : "/");
      return { path, name: Buffer.from(name), isFile, size: isFile ? size : 0, changed };
    });
    entries.push(...(await Promise.all(found)));
    folders.push(...inside.filter((one) => one.isDirectory()).map(({ name }) => join(parent, name)));
  }
  return { entries, linkCount };
}

const VERSION = 20;
const NAMES_IN_UTF8 = 0x800;

function description({ name, changed }: Entry, sum: number, size: number): Buffer[] {
  const time = (changed.getHours() << 11) | (changed.getMinutes() << 5) | (changed.getSeconds() >> 1);
  const year = Math.min(Math.max(changed.getFullYear() - 1980, 0), 127);
  const date = (year << 9) | ((changed.getMonth() + 1) << 5) | changed.getDate();
  const form = [VERSION, NAMES_IN_UTF8, 0, time, date].map(short);
  return [...form, long(sum), long(size), long(size), short(name.length), short(0)];
}

function localHeader(entry: Entry, sum: number, size: number): Buffer {
  return Buffer.concat([long(0x04034b50), ...description(entry, sum, size), entry.name]);
}

function directoryHeader(entry: Entry, sum: number, size: number, start: number): Buffer {
  const described = description(entry, sum, size);
  return Buffer.concat([long(0x02014b50), short(VERSION), ...described, Buffer.alloc(10), long(start), entry.name]);
}

const short = (value: number) => numberOf(value, 2);
const long = (value: number) => numberOf(value, 4);

function numberOf(value: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  bytes.writeUIntLE(value, 0, length);
  return bytes;
}
