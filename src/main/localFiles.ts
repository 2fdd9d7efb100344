import { createHash, randomUUID } from "node:crypto";
import { cp, readFile, realpath, rm, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, sep } from "node:path";
import { placeIn } from "../fileSystem/places.ts";
import { makeThumbnail } from "../fileSystem/thumbnails.ts";
import { writeWhole } from "../fileSystem/wholeFile.ts";
import { showInFileManager } from "../shell/desktopFiles.ts";
import type { Shell, ShellWebViews } from "../shell/types.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { takes } from "./openExternal.ts";
import type { RequestTable } from "./requestTable.ts";

/**
 * The folders of the data folder that pages may read. The databases and the browser's profile beside them are not for
 * pages.
 */
const FOLDERS_FOR_PAGES = ["people", "screen_shot", "log", "packed_logs"];

/** The first bytes of each PNG. Names of pictures come from other people and may be wrong. */
const PNG = Buffer.from("\x89PNG\r\n", "latin1");

/**
 * Nobody waits until a file has opened, so a busy desktop has time to find out that it has no program for it. On some
 * desktops the opener runs as long as that program.
 */
const FAILS_WITHIN_MS = 30_000;

interface Surroundings {
  table: RequestTable;
  dataDir: string;
  /** Files and folders that the person has chosen in a dialog, pasted or dropped. */
  chosen: ReadonlySet<string>;
  invoke: NativeBridge["addonInvoke"];
  clipboard: Pick<Shell, "copyFile" | "finishCopy">;
  webViews: Pick<ShellWebViews, "grantFile">;
}

/**
 * Opens and copies files for pages: only those that the client itself keeps, files of messages, and files that the
 * person has chosen.
 */
export function serveLocalFiles({ table, dataDir, chosen, invoke, clipboard, webViews }: Surroundings): void {
  async function allowed(path: string, use: "read" | "write"): Promise<string> {
    if (!isAbsolute(path)) throw new Error(`Not the path of a file: ${path}`);
    const file = use === "read" ? await realpath(path) : await placeOf(path);
    const { code, data } = await invoke("utils/lookUpPath", { path });
    if (code === 0 && data.isOfMessage && use === "read") return file;

    const own = FOLDERS_FOR_PAGES.map((name) => join(dataDir, name));
    for (const root of [...own, ...chosen, ...(code === 0 ? [data.downloadFolder] : [])]) {
      const place = await placeOf(root).catch(() => undefined);
      if (place && (file === place || file.startsWith(join(place, sep)))) return file;
    }
    throw new Error(`Not among the client's files: ${path}`);
  }

  /** Pictures that are too large for the browser are made smaller. The copy is kept until the file changes. */
  async function viewable(picture: string): Promise<string> {
    const { size, mtimeMs } = await stat(picture);
    const name = createHash("sha256").update(`${picture}\n${size}\n${mtimeMs}`).digest("hex");
    const copy = join(dataDir, "screen_shot", "viewed", `${name}.jpg`);
    await makeThumbnail(picture, copy, "window");
    return copy;
  }

  async function asPng(picture: string): Promise<Buffer> {
    const content = await readFile(picture);
    if (content.subarray(0, PNG.length).equals(PNG)) return content;
    const copy = join(dataDir, "screen_shot", "viewed", `${randomUUID()}.png`);
    await makeThumbnail(picture, copy, "whole");
    return readFile(copy).finally(() => rm(copy));
  }

  table.answer({
    place_of_message_file: async (_, fileId) => {
      const { code, data } = await invoke("message/getCachedFile", { fileCacheType: "file", fileId });
      return code === 0 ? data.fileLocalPath : "";
    },
    viewable_picture: async (_, path) => viewable(await allowed(path, "read")),
    open_file: async (_, path) => open(await allowed(path, "read")),
    show_item_in_folder: async (_, path) => showInFolder(await allowed(path, "read")),
    ondragstart: async ({ window }, { file, rect, marks }) =>
      window.dragFile({ path: await allowed(file, "read"), area: rect, marks }),
    copy_file_to_clipboard: async (_, { file, ...more }) => {
      const path = await allowed(file, "read");
      await clipboard.copyFile({ path, ...more });
      if (!more.isPicture) return;
      const converted = asPng(path);
      clipboard.finishCopy(path, await converted.catch(() => undefined));
      await converted;
    },
    lend_picture: async ({ window }, view, place, address, path) =>
      webViews.grantFile(window, view, place, address, await allowed(path, "read")),
    read_chosen_file: async (_, path) => readFile(await allowed(path, "read"), "base64"),
    copy_file: async (_, source, destination, sparesOthers) => {
      const place = await allowed(destination, "write");
      const file = await allowed(source, "read");
      await writeWhole(place, (part) => cp(file, part, { recursive: true }), { sparesOthers });
    },
  });
}

/**
 * The real path of a file that exists or will be created. Links are resolved, because a link could lead out of an
 * allowed folder.
 */
function placeOf(path: string): Promise<string> {
  return realpath(path).catch(async () => placeIn(await realpath(dirname(path)), basename(path)));
}

export async function showInFolder(file: string): Promise<void> {
  if (!(await showInFileManager(file))) await open(dirname(file));
}

/** Opens a file or folder with the program that the desktop has for it. */
async function open(file: string): Promise<void> {
  // Some desktops run the program that such a file names, and it may have come with a message.
  if (/\.desktop$/i.test(file)) throw new Error(`Launchers are not opened: ${file}`);
  if (!(await takes("xdg-open", file, FAILS_WITHIN_MS))) throw new Error(`No program opens ${file}`);
}
