import { randomUUID } from "node:crypto";
import { copyFile, mkdir, readdir, stat, writeFile } from "node:fs/promises";
import { basename, dirname, extname, isAbsolute, join } from "node:path";
import type { FoundFile, KeptPicture, WeighedFile } from "../bridge/hostRequests.ts";
import { makeThumbnail } from "../fileSystem/thumbnails.ts";
import type { RequestTable } from "./requestTable.ts";

const PICTURES = [".png", ".jpg", ".jpeg", ".gif", ".webp", ".bmp", ".tif", ".tiff"];
const DATA = /^data:image\/(png|jpeg|gif|webp|bmp);base64,/;

/** Answers what pages need to know of files before they are sent, and stores pasted pictures. */
export function serveAttachments(table: RequestTable, folder: string): void {
  /** Each picture gets a folder of its own: it is sent under its file name, which therefore has to stay as it is. */
  async function place(name: string): Promise<string> {
    const own = join(folder, randomUUID());
    await mkdir(own, { recursive: true });
    return join(own, name);
  }

  async function keepPicture(source: string): Promise<KeptPicture> {
    const [head, type] = DATA.exec(source) ?? [];
    if (head) {
      const path = await place(`clipbord_${Date.now()}.${type}`);
      await writeFile(path, source.slice(head.length), "base64");
      return { path, shown: path };
    }
    if (!isAbsolute(source) || !PICTURES.includes(extname(source).toLowerCase())) throw new Error("Not a picture");
    if (dirname(source) === folder) return { path: source, shown: source }; // screenshots are in this folder already
    const path = await place(basename(source));
    await copyFile(source, path);
    if (!/\.tiff?$/i.test(path)) return { path, shown: path };
    await makeThumbnail(path, `${path}.webp`);
    return { path, shown: `${path}.webp` };
  }

  table.answer({
    keep_picture: (_, source) => keepPicture(source),
    look_at_files: async (_, paths) => (await Promise.all(paths.map(lookAt))).flat(),
    weigh_files: async (_, paths, within) =>
      Promise.all((await Promise.all(paths.map(lookAt))).flat().map((found) => weigh(found, within))),
  });
}

/** How many files are looked up on the disk at the same time. */
const AT_ONCE = 500;

/**
 * The size of a folder is that of all files in it, counted for `within` milliseconds at most. Links are not followed,
 * and files that cannot be read count as empty.
 */
async function weigh(found: FoundFile, within: number): Promise<WeighedFile> {
  if (!found.isFolder) return found;
  const until = performance.now() + within;
  let size = 0;
  for await (const paths of filesBelow(found.path)) {
    // A size of 0 would look like an empty folder.
    if (performance.now() > until) return { ...found, size: size || found.size, isLarger: true };
    for (const file of (await Promise.all(paths.map(lookAt))).flat()) size += file.size;
  }
  return { ...found, size };
}

/**
 * The files below a folder, in lists. Folders without files give empty lists, so that the caller can also stop there
 * when its time is over.
 */
async function* filesBelow(top: string): AsyncGenerator<string[]> {
  const folders = [top];
  for (const folder of folders) {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const pathsOf = (inside: typeof entries) => inside.map(({ name }) => join(folder, name));
    folders.push(...pathsOf(entries.filter((entry) => entry.isDirectory())));
    const files = pathsOf(entries.filter((entry) => entry.isFile()));
    for (let at = 0; at === 0 || at < files.length; at += AT_ONCE) yield files.slice(at, at + AT_ONCE);
  }
}

async function lookAt(path: string): Promise<FoundFile[]> {
  if (!isAbsolute(path)) return [];
  try {
    const file = await stat(path);
    return file.isFile() || file.isDirectory() ? [{ path, size: file.size, isFolder: file.isDirectory() }] : [];
  } catch {
    return [];
  }
}
