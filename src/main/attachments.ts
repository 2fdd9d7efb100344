import { randomUUID } from "node:crypto";
import { copyFile, mkdir, opendir, stat, writeFile } from "node:fs/promises";
import { basename, dirname, extname, isAbsolute, join } from "node:path";
import type { FoundFile, KeptPicture } from "../bridge/hostRequests.ts";
import { makeThumbnail } from "../fileSystem/thumbnails.ts";
import type { RequestTable } from "./requestTable.ts";

const PICTURES = [".png", ".jpg", ".jpeg", ".gif", ".webp", ".bmp", ".tif", ".tiff"];
const DATA = /^data:image\/(png|jpeg|gif|webp|bmp);base64,/;

/** What pages need of files that somebody wants to send. */
export function serveAttachments(table: RequestTable, folder: string): void {
  /** Each in a folder of its own: its name is sent along. */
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
    if (dirname(source) === folder) return { path: source, shown: source }; // a screenshot
    const path = await place(basename(source));
    await copyFile(source, path);
    if (!/\.tiff?$/i.test(path)) return { path, shown: path };
    await makeThumbnail(path, `${path}.webp`);
    return { path, shown: `${path}.webp` };
  }

  table.answer({
    keep_picture: (_, source) => keepPicture(source),
    look_at_files: async (_, paths) => (await Promise.all(paths.map(lookAt))).flat(),
    weigh_files: async (_, paths) => Promise.all((await Promise.all(paths.map(lookAt))).flat().map(weigh)),
  });
}

/** Somebody may paste the name of a whole disk: what is counted by then has to do. */
const LONGEST_WEIGHING_MS = 3000;

/** Links are not followed, and what cannot be read weighs nothing. */
async function weigh(found: FoundFile): Promise<FoundFile> {
  if (!found.isFolder) return found;
  const until = performance.now() + LONGEST_WEIGHING_MS;
  const folders = [found.path];
  let size = 0;
  for (const folder of folders) {
    for await (const entry of await opendir(folder).catch(() => [])) {
      if (performance.now() > until) return { ...found, size };
      const path = join(folder, entry.name);
      if (entry.isDirectory()) folders.push(path);
      else if (entry.isFile()) size += (await lookAt(path))[0]?.size ?? 0;
    }
  }
  return { ...found, size };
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
