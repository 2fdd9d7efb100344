import { request } from "../../bridge/ipcBridge.ts";
import { createQueue } from "../../common/queue.ts";
import { RecentMap } from "./recentMap.ts";

/** The picture of people who have none. */
export const defaultAvatar = "static/image/contact/icon_default.png";

const DOWNLOADED_WITHIN_MS = 30_000;

const avatars = new RecentMap<string, string>(5000);
const images = new RecentMap<string, string>(5000);
const imageKey = (url: string, isThumbnail = false) => `${isThumbnail}:${url}`;
const newDownloads = () => new Map<string, Promise<string | undefined>>();
/** Replaced for each session. */
let downloads = newDownloads();
/** Limits the downloads that run at the same time, so that the engine can answer other questions. */
const inTurn = createQueue(5);

/** Local paths of downloaded pictures, by their addresses on the server. */
export const fileCache = {
  hasAvatar: (url: string): boolean => avatars.has(url),
  getAvatar: (url: string): string | undefined => avatars.get(url),

  setAvatar(url: string | undefined, path: string | undefined): boolean {
    if (!url || !path) return false;
    avatars.set(url, path);
    return true;
  },

  /** A picture that is needed in several places is fetched once. Failures are not stored. */
  async getAvatarFromCache(url: string, useDefault = true): Promise<string> {
    const path = avatars.get(url) ?? (await download(url));
    return path ?? (useDefault ? defaultAvatar : "");
  },

  /** For pictures in messages. The file may be deleted by now: if it cannot be shown, ask the engine. */
  getImage: (url: string, isThumbnail?: boolean): string | undefined => images.get(imageKey(url, isThumbnail)),

  /** Without a path the entry is removed. */
  setImage(url: string, isThumbnail: boolean | undefined, path: string): void {
    if (path) images.set(imageKey(url, isThumbnail), path);
    else images.delete(imageKey(url, isThumbnail));
  },

  clear(): void {
    images.clear();
    avatars.clear();
    downloads = newDownloads();
  },
};

async function download(url: string): Promise<string | undefined> {
  if (!url) return undefined;
  const own = downloads;
  const running = own.get(url);
  if (running) return running;
  const started = inTurn(async () => (own === downloads ? fetchAvatar(url) : undefined));
  own.set(url, started);
  const path = await started;
  own.delete(url);
  // After a sign-out the file is deleted.
  if (own === downloads) fileCache.setAvatar(url, path);
  return path;
}

function fetchAvatar(url: string): Promise<string | undefined> {
  return new Promise((resolve) => {
    const late = setTimeout(resolve, DOWNLOADED_WITHIN_MS);
    request("profile/getUserAvatar", { avatarUrl: url, avatarExpectSize: 0 }, ({ code, data }) => {
      clearTimeout(late);
      resolve(code === 0 ? data.avatarLocalPath : undefined);
    });
  });
}
