import type { WebFrameId, WebPageRights } from "../../../../bridge/webView.ts";
import type { ScriptApi, ScriptCall } from "./api.ts";
import { LocalFiles } from "./localFiles.ts";

/** Frames that belong to no site all have this one. */
const NO_SITE = "null";

/**
 * Lasts until the view goes elsewhere, also within its document. What is given to a page after that is given to nobody:
 * the next visit knows nothing of this one.
 */
export function startVisit(id: string, apis: Readonly<Record<string, ScriptApi>>, known: WebPageRights["sites"] = []) {
  /** What each site has got beyond what everybody has. */
  const sites = new Map(
    known.map(({ name, granted, files }) => [name, { granted: new Set(granted), files: new LocalFiles(files) }]),
  );

  function of(origin: string, frame: WebFrameId): Pick<ScriptCall, "visit" | "origin" | "mayCall" | "grant" | "files"> {
    const name = origin === NO_SITE ? frame : origin;
    const site = sites.get(name) ?? { granted: new Set<string>(), files: new LocalFiles() };
    sites.set(name, site);
    return {
      ...{ visit: id, origin, files: site.files },
      mayCall: (api) => Object.hasOwn(apis, api) && (apis[api]!.isFree || site.granted.has(api)),
      grant: (names) => {
        for (const api of names) site.granted.add(api);
      },
    };
  }
  const rights = (): WebPageRights["sites"] =>
    [...sites].map(([name, { granted, files }]) => ({ name, granted: [...granted], files: files.known() }));
  return { id, of, rights };
}
