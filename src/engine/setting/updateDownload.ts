import { createHash } from "node:crypto";
import { createReadStream, existsSync, readdirSync } from "node:fs";
import { mkdir, open, rename, rm, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import type { FeaturesCommands, UpdatePackageRequest } from "../../bridge/commands/features.ts";
import { isVersion } from "../../common/versions.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { policy } from "../profile/policies.ts";

type DownloadCommand = "features/downloadUpdatePackage" | "features/silentDownloadUpdatePackage";
type OnProgress = (done: number) => void;

const SILENCE_MS = 60_000;
const BETWEEN_PROGRESS_MS = 300;

const running = new Map<string, AbortController>();
let taskCount = 0;

export const updateDownload: Handlers<Pick<FeaturesCommands, DownloadCommand>> = {
  "features/silentDownloadUpdatePackage": (request, context) => download(request, context, new AbortController()),

  "features/downloadUpdatePackage": async (request, context) => {
    const { push } = context;
    const taskId = ++taskCount;
    const task = new AbortController();
    running.set(String(taskId), task);
    push({ eventName: "download/upgradePackageStart", eventData: {} });
    push({ eventName: "download/upgradePackageTask", eventData: { taskId } });

    let told = -BETWEEN_PROGRESS_MS;
    const tellProgress: OnProgress = (done) => {
      if (performance.now() - told < BETWEEN_PROGRESS_MS || !request.file_size) return;
      told = performance.now();
      const process = Math.min(1000, Math.round((done / request.file_size) * 1000));
      push({ eventName: "download/upgradePackage", eventData: { process } });
    };

    let isOk = false;
    try {
      const result = await download(request, context, task, tellProgress);
      isOk = true;
      return result;
    } finally {
      running.delete(String(taskId));
      push({ eventName: "download/upgradePackageFinish", eventData: { isOk, version: request.version } });
    }
  },
};

export function abortDownload(taskId: number | string): void {
  running.get(String(taskId))?.abort();
}

export function forgetMissingPackage({ installation, dataDir }: Context): void {
  const known = installation.row<{ version: string }>`
    SELECT value AS version FROM key_values WHERE key = 'UpdateVersion'`;
  const folder = updateFolder(dataDir);
  const isThere = known && existsSync(folder) && readdirSync(folder).some((name) => name.includes(known.version));
  if (!isThere) installation.run`DELETE FROM key_values WHERE key = 'UpdateVersion'`;
}

const updateFolder = (dataDir: string) => join(dataDir, "updateFile");

/** What lies under a package's name afterwards is the whole package, and the one that was offered. */
async function download(
  request: UpdatePackageRequest,
  context: Context,
  task: AbortController,
  onProgress: OnProgress = () => {},
): Promise<{ fileLocalPath: string }> {
  const { dataDir, installation, organisation } = context;
  const { version, file_size, save_file_path } = request;
  const file = resolve(save_file_path);
  const url = URL.parse(request.file_url);
  const isSafe = isVersion(version) && dirname(file) === updateFolder(dataDir);
  if (!isSafe || !url || !["http:", "https:"].includes(url.protocol)) throw new Refusal(FAILED);

  const offer = policy(organisation, "update");
  const sha256 = offer?.version === version ? offer.sha256?.toLowerCase() : undefined;
  const isPackage = async (path: string) =>
    (!file_size || (await stat(path)).size === file_size) && (!sha256 || (await hashOf(path)) === sha256);

  if (!file_size || !(await isPackage(file).catch(() => false))) {
    const part = `${file}.part`;
    try {
      await mkdir(dirname(file), { recursive: true });
      await save(url, part, task, onProgress);
      if (!(await isPackage(part))) throw new Refusal(FAILED);
      await rename(part, file);
    } finally {
      await rm(part, { force: true });
    }
  }
  installation.run`INSERT OR REPLACE INTO key_values VALUES ('UpdateVersion', ${version})`;
  return { fileLocalPath: file };
}

async function save(url: URL, path: string, task: AbortController, onProgress: OnProgress): Promise<void> {
  const silence = setTimeout(() => task.abort(), SILENCE_MS);
  try {
    const { ok, body } = await fetch(url, { signal: task.signal });
    if (!ok || !body) throw new Refusal(FAILED);
    await using target = await open(path, "w", 0o600);
    let done = 0;
    for await (const bytes of body) {
      await target.writeFile(bytes);
      done += bytes.length;
      silence.refresh();
      onProgress(done);
    }
  } finally {
    clearTimeout(silence);
  }
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const bytes of createReadStream(path)) hash.update(bytes);
  return hash.digest("hex");
}
