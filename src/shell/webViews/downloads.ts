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
  /** The path that the person has chosen. The file is downloaded to a temporary folder in the meantime. */
  place?: string;
  hasArrived: boolean;
  toldAt: number;
}

const TELLS_EVERY_MS = 200;
const LEAST_ROOM = 1024 * 1024;
/**
 * The most downloads of one view that may wait for an answer. A page that starts downloads without end would otherwise
 * fill the disk and open one dialog after the other.
 */
const MOST_WAITING = 20;
/** After this many refusals in a row a page gets no further dialog until the person clicks or types in it. */
const MOST_REFUSALS = 3;

/** Downloads files of web pages. Each is saved only where the person wants it. */
export async function followDownloads(
  devtools: DevTools,
  folder: string,
  viewOfFrame: (frame: string) => View | undefined,
) {
  const downloads = new Map<string, Download>();
  /** The download for which a dialog is open, for each view. Other downloads of that view wait. */
  const asked = new Map<View, string>();
  /** Refusals in a row, and how often the person had used the page by then. */
  const refusals = new WeakMap<View, { count: number; uses: number }>();
  await rm(folder, { recursive: true, force: true }); // incomplete files of an earlier run
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const behavior = { behavior: "allowAndName", downloadPath: folder, eventsEnabled: true } as const;
  const serve = (browserContextId?: string) =>
    devtools.send("Browser.setDownloadBehavior", { ...behavior, browserContextId });
  await serve();

  devtools.on("Browser.downloadWillBegin", ({ guid, frameId, suggestedFilename: name, url }) => {
    const view = viewOfFrame(frameId);
    if (!view || !mayAsk(view)) return cancel(guid);
    const waiting = [...downloads.values()].filter((other) => other.view === view && !other.isAsked);
    downloads.set(guid, { view, name, url, isAsked: false, hasArrived: false, toldAt: 0 });
    if (waiting.length < MOST_WAITING) askNext(view);
    else cancel(guid, "leftOut");
  });

  function mayAsk(view: View): boolean {
    const refused = refusals.get(view);
    return refused === undefined || refused.uses !== view.uses || refused.count < MOST_REFUSALS;
  }

  function refuse(view: View) {
    const { count, uses } = refusals.get(view) ?? { count: 0, uses: view.uses };
    refusals.set(view, { count: uses === view.uses ? count + 1 : 1, uses: view.uses });
  }

  function askNext(view: View) {
    if (asked.has(view)) return;
    const waiting = [...downloads].filter(([, other]) => other.view === view && !other.isAsked);
    if (!mayAsk(view)) {
      for (const [guid] of waiting) cancel(guid);
      return;
    }
    const [guid, next] = waiting[0] ?? [];
    if (!guid || !next) return;
    next.isAsked = true;
    asked.set(view, guid);
    const site = URL.parse(view.state.url)?.host || URL.parse(next.url)?.host;
    report("saveAsked", view.id, guid, next.name, site ?? "");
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
    devtools.send("Browser.cancelDownload", { guid }).catch(() => {}); // it may have ended meanwhile
  }

  function end(guid: string, state: Exclude<WebDownload["state"], "running">) {
    const download = downloads.get(guid);
    downloads.delete(guid);
    rm(join(folder, guid), { force: true }).catch(() => {});
    if (!download) return;
    const { view, name, url } = download;
    tell(view, "downloadChanged", { id: guid, name, state, received: 0, total: 0 });
    // The view was opened only for this download and shows no page.
    if (view.shows !== "nothingYet") return;
    if (state === "saved" || state === "cancelled" || state === "leftOut") return tell(view, "closeAsked");
    tell(view, "loadFailed", { name: "ERR_IO", url });
    tell(view, "loadStopped");
  }

  /** Whether the disk has room for the file. The browser does not say why a download has failed. */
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
    /** To be called when the view closes. Nobody is asked for its other downloads. */
    leave(view: View): void {
      for (const [guid, download] of downloads) if (download.view === view && !download.isAsked) cancel(guid);
    },
    /** Turns on downloads for a further session of the browser. */
    serve,
    cancel,
    /** To be called with the chosen path, or without one if the person has cancelled the dialog. */
    save(guid: string, place: string | undefined) {
      for (const [view, one] of asked) {
        if (one !== guid) continue;
        if (place) refusals.delete(view);
        else refuse(view);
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

/**
 * Moves the file to its place. On another disk it is copied under a temporary name first, so that no incomplete file
 * has the final name.
 */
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
