import { createReadStream } from "node:fs";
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
  size: number;
  changed: Date;
}

/**
 * Packs a folder into a ZIP file. Links are left out, because they may lead to files that nobody wants to send. Nothing
 * is compressed: such folders mostly contain pictures and office files, which are compressed already.
 */
export async function pack(folder: string, target: string, report: Report, signal: AbortSignal): Promise<void> {
  const entries = await entriesIn(folder, signal);
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  if (total > MOST_BYTES) throw new TooLarge(`${total} bytes`);
  const tell = reporter(total, report);
  await using file = await open(target, "w");
  const directory: Buffer[] = [];
  let [end, packed] = [0, 0];
  for (const entry of entries) {
    const start = end;
    let [sum, size] = [0, 0];
    end += localHeader(entry, 0, 0).length;
    for await (const part of entry.size > 0 ? createReadStream(entry.path, { highWaterMark: 1 << 20 }) : []) {
      if (signal.aborted) throw new Cancelled();
      await file.writev([part], end + size);
      sum = crc32(part, sum);
      size += part.length;
      tell(packed + size);
    }
    await file.writev([localHeader(entry, sum, size)], start);
    directory.push(directoryHeader(entry, sum, size, start));
    end += size;
    packed += size;
  }
  const listing = Buffer.concat(directory);
  const count = short(entries.length);
  await file.writev([listing, long(0x06054b50), long(0), count, count, long(listing.length), long(end), short(0)], end);
}

/** Reads one folder after the other, so that it can be cancelled in between. */
async function entriesIn(folder: string, signal: AbortSignal): Promise<Entry[]> {
  const entries: Entry[] = [];
  const folders = [folder];
  for (const parent of folders) {
    if (signal.aborted) throw new Cancelled();
    const inside = (await readdir(parent, { withFileTypes: true })).filter((one) => one.isFile() || one.isDirectory());
    if (entries.length + inside.length > MOST_ENTRIES) throw new TooLarge(`More than ${MOST_ENTRIES} files`);
    const found = inside.map(async (one): Promise<Entry> => {
      const path = join(parent, one.name);
      const { size, mtime: changed } = await stat(path);
      const name = join(basename(folder), relative(folder, path)) + (one.isFile() ? "" : "/");
      return { path, name: Buffer.from(name), size: one.isFile() ? size : 0, changed };
    });
    entries.push(...(await Promise.all(found)));
    folders.push(...inside.filter((one) => one.isDirectory()).map(({ name }) => join(parent, name)));
  }
  return entries;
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
