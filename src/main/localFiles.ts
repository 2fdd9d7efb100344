import { copyFile as copy, realpath } from "node:fs/promises";
import { dirname, extname, isAbsolute } from "node:path";
import { showInFileManager } from "../shell/desktopFiles.ts";
import { takes } from "./openExternal.ts";

/** Opens a file or folder with the program that the desktop has for it. */
export async function openFile(path: string): Promise<void> {
  const file = await existing(path);
  // Some desktops run what such a file names, and it may have come with a message.
  if (extname(file).toLowerCase() === ".desktop") throw new Error(`Launchers are not opened: ${path}`);
  if (!(await takes("xdg-open", file))) throw new Error(`No program opens ${path}`);
}

export async function showItemInFolder(path: string): Promise<void> {
  const file = await existing(path);
  if (!(await showInFileManager(file))) await openFile(dirname(file));
}

export async function copyFile(source: string, destination: string): Promise<void> {
  if (!isAbsolute(destination)) throw new Error(`Not the path of a file: ${destination}`);
  await copy(await existing(source), destination);
}

async function existing(path: string): Promise<string> {
  if (!isAbsolute(path)) throw new Error(`Not the path of a file: ${path}`);
  return realpath(path);
}
