import { pathToFileURL } from "node:url";
import { openBus } from "./desktopBus.ts";

const FILE_MANAGER = {
  destination: "org.freedesktop.FileManager1",
  path: "/org/freedesktop/FileManager1",
  interface: "org.freedesktop.FileManager1",
};

/** Opens the file's folder with the file selected. Tells whether the desktop has a file manager that does so. */
export async function showInFileManager(file: string): Promise<boolean> {
  const bus = await openBus("session");
  const body = [[pathToFileURL(file).href], ""];
  const shown = bus?.call({ ...FILE_MANAGER, member: "ShowItems", signature: "ass", body });
  return (await shown?.then(() => true).catch(() => false)) ?? false;
}
