import { HELD_FILE } from "../common/wire.ts";
import type { DevTools } from "./devtools.ts";
import type { FileField } from "./protocol.ts";

/** Has the host open a file dialog when a page's file field is clicked, instead of the browser. */
export function followFileFields(devtools: DevTools, clicked: (field: FileField, session: string | undefined) => void) {
  devtools.on("Page.fileChooserOpened", async ({ mode, backendNodeId }, session) => {
    if (backendNodeId === undefined) return;
    const field = await devtools.send("DOM.describeNode", { backendNodeId }, session).catch(() => undefined);
    if (!field) return; // the page has closed meanwhile
    const { attributes = [] } = field.node;
    const attribute = (name: string) =>
      attributes.includes(name) ? (attributes[attributes.indexOf(name) + 1] ?? "") : undefined;
    const multiple = mode === "selectMultiple";
    const folder = attribute("webkitdirectory") !== undefined;
    clicked({ id: backendNodeId, multiple, folder, accept: attribute("accept") ?? "" }, session);
  });
}

/**
 * The path of a file that a page holds under this number. Pages themselves only learn a file's name. Rejects for a file
 * that is not on a disk.
 */
export async function pathOfHeldFile(devtools: DevTools, session: string | undefined, file: number): Promise<string> {
  const expression = `globalThis.${HELD_FILE}${Math.trunc(file)}`;
  const { objectId = "" } = (await devtools.send("Runtime.evaluate", { expression }, session)).result;
  try {
    return (await devtools.send("DOM.getFileInfo", { objectId }, session)).path;
  } finally {
    // Otherwise the browser would keep each pasted picture in memory for as long as the page is open.
    await devtools.send("Runtime.releaseObject", { objectId }, session);
  }
}
