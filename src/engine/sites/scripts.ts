import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { SCRIPT_SDK_PATH } from "../../common/serverHost.ts";
import { placeIn } from "../../fileSystem/places.ts";
import type { Reply } from "./visit.ts";

const read = (...names: string[]) => readFileSync(placeIn(import.meta.dirname, ...names));

let scripts: ReadonlyMap<string, Buffer> | undefined;

function readScripts(): ReadonlyMap<string, Buffer> {
  const ofPages = readdirSync(join(import.meta.dirname, "scripts"));
  return new Map([
    [SCRIPT_SDK_PATH, read("scriptSdk.js")],
    ...ofPages.map((name): [string, Buffer] => [`/scripts/${name}`, read("scripts", name)]),
  ]);
}

/** Scripts of the pages. All sites have the same ones, and pages may load no others. */
export function scriptAt(path: string): Reply | undefined {
  scripts ??= readScripts();
  const body = scripts.get(path);
  return body && { headers: { "Content-Type": "text/javascript; charset=utf-8" }, body };
}

/**
 * The answer to a browser that looks for a newer version of a service worker, wherever its script was. The sites have
 * none, so that one is a stranger's.
 */
export function lastWorker(): Reply | undefined {
  const script = scriptAt("/scripts/lastWorker.js");
  // To drop all else that it keeps, the browser would drop this script as well.
  const headers = { "Service-Worker-Allowed": "/", "Clear-Site-Data": '"cache"' };
  return script && { ...script, headers: { ...script.headers, ...headers } };
}
