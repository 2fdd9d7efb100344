import { HELD_FILE } from "../common/wire.ts";
import type { DevTools } from "./devtools.ts";
import type { FileField } from "./protocol.ts";

/** A click on a page's field for files asks the host, not the browser's own dialog. */
export function followFileFields(devtools: DevTools, clicked: (field: FileField, session: string | undefined) => void) {
  devtools.on("Page.fileChooserOpened", async ({ mode, backendNodeId }, session) => {
    if (backendNodeId === undefined) return;
    const field = await devtools.send("DOM.describeNode", { backendNodeId }, session).catch(() => undefined);
    if (!field) return; // the page has gone meanwhile
    const { attributes = [] } = field.node;
    const attribute = (name: string) =>
      attributes.includes(name) ? (attributes[attributes.indexOf(name) + 1] ?? "") : undefined;
    const multiple = mode === "selectMultiple";
    const folder = attribute("webkitdirectory") !== undefined;
    clicked({ id: backendNodeId, multiple, folder, accept: attribute("accept") ?? "" }, session);
  });
}

/** The browser tells pages nothing but the names of files. Fails for one that lies on no disk. */
export async function pathOfHeldFile(devtools: DevTools, session: string | undefined, file: number): Promise<string> {
  const expression = `globalThis.${HELD_FILE}${Math.trunc(file)}`;
  const { objectId = "" } = (await devtools.send("Runtime.evaluate", { expression }, session)).result;
  try {
    return (await devtools.send("DOM.getFileInfo", { objectId }, session)).path;
  } finally {
    // Else the page would keep each pasted picture for us as long as it lives.
    await devtools.send("Runtime.releaseObject", { objectId }, session);
  }
}
