import { copyFile, mkdir, rename, rm, stat, statfs } from "node:fs/promises";
import { join } from "node:path";
import type { WebDownload } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";
import { report } from "./report.ts";
import { tell, type View } from "./views.ts";

interface Download {
  view: View;
  name: string;
  url: string;
  isAsked: boolean;
  /** Where the person wants it. It arrives meanwhile. */
  place?: string;
  hasArrived: boolean;
  toldAt: number;
}

const TELLS_EVERY_MS = 200;
const LEAST_ROOM = 1024 * 1024;
/** A page that never stops would fill the disk, and bury the person in questions. */
const MOST_WAITING = 20;

/** What pages hand out goes where the person says, and nowhere before. */
export async function followDownloads(
  devtools: DevTools,
  folder: string,
  viewOfFrame: (frame: string) => View | undefined,
) {
  const downloads = new Map<string, Download>();
  /** The one that a person is asked about. The others of its view wait for their turn. */
  const asked = new Map<View, string>();
  await rm(folder, { recursive: true, force: true }); // halves of an earlier run
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const behavior = { behavior: "allowAndName", downloadPath: folder, eventsEnabled: true } as const;
  const serve = (browserContextId?: string) =>
    devtools.send("Browser.setDownloadBehavior", { ...behavior, browserContextId });
  await serve();

  devtools.on("Browser.downloadWillBegin", ({ guid, frameId, suggestedFilename: name, url }) => {
    const view = viewOfFrame(frameId);
    if (!view) return cancel(guid);
    const waiting = [...downloads.values()].filter((other) => other.view === view && !other.isAsked);
    downloads.set(guid, { view, name, url, isAsked: false, hasArrived: false, toldAt: 0 });
    if (waiting.length < MOST_WAITING) askNext(view);
    else cancel(guid, "leftOut");
  });

  function askNext(view: View) {
    if (asked.has(view)) return;
    const [guid, next] = [...downloads].find(([, other]) => other.view === view && !other.isAsked) ?? [];
    if (!guid || !next) return;
    next.isAsked = true;
    asked.set(view, guid);
    report("saveAsked", view.id, guid, next.name);
  }

  devtools.on("Browser.downloadProgress", async ({ guid, state, receivedBytes: received, totalBytes: total }) => {
    const download = downloads.get(guid);
    if (!download) return;
    if (state === "canceled") return end(guid, (await hasRoom(guid, total)) ? "failed" : "diskFull");
    if (state === "completed") {
      download.hasArrived = true;
      return finish(guid);
    }
    if (!download.place || performance.now() - download.toldAt < TELLS_EVERY_MS) return;
    download.toldAt = performance.now();
    tell(download.view, "downloadChanged", { id: guid, name: download.name, state: "running", received, total });
  });

  function cancel(guid: string, state: "cancelled" | "leftOut" = "cancelled") {
    end(guid, state);
    devtools.send("Browser.cancelDownload", { guid }).catch(() => {}); // it has ended meanwhile
  }

  function end(guid: string, state: Exclude<WebDownload["state"], "running">) {
    const download = downloads.get(guid);
    downloads.delete(guid);
    rm(join(folder, guid), { force: true }).catch(() => {});
    if (!download) return;
    const { view, name, url } = download;
    tell(view, "downloadChanged", { id: guid, name, state, received: 0, total: 0 });
    // A view that was opened for the file alone has nothing else to show.
    if (view.shows !== "nothingYet") return;
    if (state === "saved" || state === "cancelled" || state === "leftOut") return tell(view, "closeAsked");
    tell(view, "loadFailed", { name: "ERR_IO", url });
    tell(view, "loadStopped");
  }

  /** The browser does not say why it has given up. */
  async function hasRoom(guid: string, total: number): Promise<boolean> {
    const { bavail, bsize } = await statfs(folder);
    const arrived = await stat(join(folder, guid)).catch(() => ({ size: 0 }));
    return bavail * bsize + arrived.size > Math.max(total, LEAST_ROOM);
  }

  async function finish(guid: string) {
    const { place, hasArrived } = downloads.get(guid) ?? {};
    if (!place || !hasArrived) return;
    try {
      await move(join(folder, guid), place);
      end(guid, "saved");
    } catch (error) {
      end(guid, (error as NodeJS.ErrnoException).code === "ENOSPC" ? "diskFull" : "failed");
    }
  }

  return {
    /** Each session of the browser has to be told. */
    serve,
    cancel,
    /** Without a place the person has changed their mind. */
    save(guid: string, place: string | undefined) {
      for (const [view, one] of asked) {
        if (one !== guid) continue;
        asked.delete(view);
        askNext(view);
      }
      const download = downloads.get(guid);
      if (!download) return;
      if (!place) return cancel(guid);
      download.place = place;
      return finish(guid);
    },
  };
}

/** Under its name there is never half a file, also on another disk. */
async function move(file: string, place: string): Promise<void> {
  try {
    await rename(file, place);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    const part = `${place}.part`;
    await copyFile(file, part).then(
      () => rename(part, place),
      async (failure) => {
        await rm(part, { force: true });
        throw failure;
      },
    );
  }
}
