import { existsSync, readdirSync, rmSync } from "node:fs";
import { mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import type { FeaturesCommands, UpdatePackageRequest } from "../../bridge/commands/features.ts";
import { UPDATE_FOLDER } from "../../common/updatePackage.ts";
import { isOlder, isVersion } from "../../common/versions.ts";
import { isOfferedPackage } from "../../fileSystem/offeredPackage.ts";
import { placeIn } from "../../fileSystem/places.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { policy } from "../profile/policies.ts";

type DownloadCommand = "features/downloadUpdatePackage" | "features/silentDownloadUpdatePackage";
/** `total` is 0 if the size is unknown. */
type OnProgress = (done: number, total: number) => void;

interface Download {
  taskId: number;
  task: AbortController;
  ended: Promise<unknown>;
}

const PART = ".part";
const SILENCE_MS = 60_000;
const BETWEEN_PROGRESS_MS = 300;

/** The running download of each data folder. */
const running = new Map<string, Download>();
let taskCount = 0;

export const updateDownload: Handlers<Pick<FeaturesCommands, DownloadCommand>> = {
  "features/silentDownloadUpdatePackage": (request, context) =>
    inPlaceOfOthers(context, (_, task) => download(request, context, task)),

  "features/downloadUpdatePackage": (request, context) =>
    inPlaceOfOthers(context, async (taskId, task) => {
      const { push } = context;
      push({ eventName: "download/upgradePackageStart", eventData: {} });
      push({ eventName: "download/upgradePackageTask", eventData: { taskId } });

      let told = -BETWEEN_PROGRESS_MS;
      const tellProgress: OnProgress = (done, total) => {
        if (performance.now() - told < BETWEEN_PROGRESS_MS || !total) return;
        told = performance.now();
        const process = Math.min(1000, Math.round((done / total) * 1000));
        push({ eventName: "download/upgradePackage", eventData: { process } });
      };

      let isOk = false;
      try {
        const result = await download(request, context, task, tellProgress);
        isOk = true;
        return result;
      } finally {
        push({ eventName: "download/upgradePackageFinish", eventData: { isOk, version: request.version } });
      }
    }),
};

/** Cancels a running download into the same folder and waits for its end: both would write into the same file. */
async function inPlaceOfOthers<Result>(
  { dataDir }: Context,
  work: (taskId: number, task: AbortController) => Promise<Result>,
): Promise<Result> {
  const former = running.get(dataDir);
  former?.task.abort();
  const [taskId, task] = [++taskCount, new AbortController()];
  const result = (async () => {
    await former?.ended;
    return work(taskId, task);
  })();
  const own = { taskId, task, ended: result.catch(() => {}) };
  running.set(dataDir, own);
  try {
    return await result;
  } finally {
    if (running.get(dataDir) === own) running.delete(dataDir);
  }
}

export function abortDownload(taskId: number | string): void {
  for (const download of running.values()) if (String(download.taskId) === String(taskId)) download.task.abort();
}

/** Removes the package of the version that is running now, and forgets one whose file is missing. */
export function tidyPackages({ installation, dataDir, version }: Context): void {
  const folder = join(dataDir, UPDATE_FOLDER);
  const known = installation.row<{ version: string }>`
    SELECT value AS version FROM key_values WHERE key = 'UpdateVersion'`;
  const isNewer = known !== undefined && isOlder(version, known.version);
  if (known && !isNewer) rmSync(folder, { recursive: true, force: true });
  const isThere = existsSync(folder) && readdirSync(folder).some((name) => !name.endsWith(PART));
  if (!isThere) installation.run`DELETE FROM key_values WHERE key = 'UpdateVersion'`;
}

/** Downloads a package. The file gets its final name only when it is complete and matches the offer. */
async function download(
  request: UpdatePackageRequest,
  { dataDir, installation, organisation }: Context,
  task: AbortController,
  onProgress: OnProgress = () => {},
): Promise<{ fileLocalPath: string }> {
  const { version, file_size, save_file_path } = request;
  const file = resolve(save_file_path);
  const url = URL.parse(request.file_url);
  const isSafe = isVersion(version) && dirname(file) === join(dataDir, UPDATE_FOLDER);
  if (!isSafe || !url || !["http:", "https:"].includes(url.protocol)) throw new Refusal(FAILED);

  const offer = policy(organisation, "update");
  const { fileSize = file_size, sha256 } = offer?.version === version ? offer : {};
  const isPackage = (path: string) => isOfferedPackage(path, { fileSize, sha256 });

  const isKnown = Boolean(Number(fileSize) || sha256);
  if (!isKnown || !(await isPackage(file).catch(() => false))) {
    const part = file + PART;
    try {
      await mkdir(dirname(file), { recursive: true });
      await rm(file, { force: true });
      await save(url, part, task, (done, total) => onProgress(done, Number(fileSize) || total));
      if (!(await isPackage(part))) throw new Refusal(FAILED);
      await rename(part, file);
      await removeOthers(file);
    } finally {
      await rm(part, { force: true });
    }
  }
  installation.run`INSERT OR REPLACE INTO key_values VALUES ('UpdateVersion', ${version})`;
  return { fileLocalPath: file };
}

/** Removes all other packages. */
async function removeOthers(file: string): Promise<void> {
  const folder = dirname(file);
  const others = (await readdir(folder)).filter((name) => name !== basename(file));
  await Promise.all(others.map((name) => rm(placeIn(folder, name), { recursive: true, force: true })));
}

async function save(url: URL, path: string, task: AbortController, onProgress: OnProgress): Promise<void> {
  const silence = setTimeout(() => task.abort(), SILENCE_MS);
  try {
    const { ok, headers, body } = await fetch(url, { signal: task.signal });
    if (!ok || !body) throw new Refusal(FAILED);
    const total = Number(headers.get("content-length"));
    await using target = await open(path, "w", 0o600);
    let done = 0;
    for await (const bytes of body) {
      await target.writeFile(bytes);
      done += bytes.length;
      silence.refresh();
      onProgress(done, total);
    }
  } finally {
    clearTimeout(silence);
  }
}
