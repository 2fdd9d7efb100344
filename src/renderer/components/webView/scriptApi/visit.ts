import type { WebFrameId, WebPageRights } from "../../../../bridge/webView.ts";
import type { ScriptApi, ScriptCall } from "./api.ts";
import { LocalFiles } from "./localFiles.ts";

/** The origin of all frames without a site. */
const NO_SITE = "null";

/**
 * A visit lasts until the view goes elsewhere, also within its document. Rights that are given afterwards have no
 * effect.
 */
export function startVisit(id: string, apis: Readonly<Record<string, ScriptApi>>, known: WebPageRights["sites"] = []) {
  /** The additional rights of each site. */
  const sites = new Map(
    known.map(({ name, granted, files }) => [name, { granted: new Set(granted), files: new LocalFiles(files) }]),
  );

  function of(origin: string, frame: WebFrameId): Pick<ScriptCall, "visit" | "origin" | "mayCall" | "grant" | "files"> {
    const name = origin === NO_SITE ? frame : origin;
    const site = sites.get(name) ?? { granted: new Set<string>(), files: new LocalFiles() };
    sites.set(name, site);
    return {
      visit: id,
      origin,
      files: site.files,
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
