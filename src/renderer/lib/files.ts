import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { HELD_FILE } from "../../common/wire.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";
import { error } from "./log.ts";

/** Answers whether the file was copied. The caller has to report a failure. */
export async function copyFile(source: string, destination: string, sparesOthers = false): Promise<boolean> {
  try {
    await ipcInvoke("copy_file", relativeToAbsolute(source), relativeToAbsolute(destination), sparesOthers);
    return true;
  } catch (cause) {
    error(`copyfile error: ${cause}`);
    return false;
  }
}

export async function isFileExist(path: string, allowFolder = true): Promise<boolean> {
  const found = await lookAt(path);
  return found !== undefined && (allowFolder || !found.isFolder);
}

export async function isFolderExist(path: string): Promise<boolean> {
  return (await lookAt(path))?.isFolder === true;
}

let heldFiles = 0;

/** The path of a pasted or dropped file. Empty for data that is only in memory, such as a screenshot. */
export async function pathOfFile(file: File): Promise<string> {
  const number = ++heldFiles;
  Reflect.set(globalThis, HELD_FILE + number, file);
  try {
    return await ipcInvoke("path_of_file", number);
  } finally {
    Reflect.deleteProperty(globalThis, HELD_FILE + number);
  }
}

async function lookAt(path: string) {
  const [found] = path ? await ipcInvoke("look_at_files", [relativeToAbsolute(path)]) : [];
  return found;
}
