import { HELD_FILE } from "../common/wire.ts";
import type { DevTools } from "./devtools.ts";
import { pageOfSession } from "./pages.ts";
import { report } from "./report.ts";

/** A click on a page's field for files asks the host, not the browser's own dialog. */
export function followFileFields(devtools: DevTools) {
  devtools.on("Page.fileChooserOpened", async ({ mode, backendNodeId }, session) => {
    const page = pageOfSession(session);
    if (!page || backendNodeId === undefined) return;
    const field = await devtools.send("DOM.describeNode", { backendNodeId }, session).catch(() => undefined);
    if (!field) return; // the page has gone meanwhile
    const { attributes = [] } = field.node;
    const attribute = (name: string) =>
      attributes.includes(name) ? (attributes[attributes.indexOf(name) + 1] ?? "") : undefined;
    report("filesAsked", page.id, {
      id: backendNodeId,
      multiple: mode === "selectMultiple",
      folder: attribute("webkitdirectory") !== undefined,
      accept: attribute("accept") ?? "",
    });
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
