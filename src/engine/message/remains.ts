import { rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as rest } from "node:timers/promises";
import type { Context } from "../context.ts";
import { recall, remember } from "../profile/facts.ts";

/**
 * What an interrupted transfer leaves behind: parts in the organisation's file, or an incomplete file on this machine.
 */
export type Remains = { upload: string } | { file: string };

/**
 * Notes what has to be removed if the client is killed during a transfer. Returns a function to call when nothing is
 * left.
 */
export function expectRemains({ installation }: Pick<Context, "installation">, remains: Remains): () => void {
  const all = () => recall(installation, "remains") ?? [];
  remember(installation, "remains", [...all(), remains]);
  return () => forget(installation, remains);
}

function forget(installation: Context["installation"], remains: Remains): void {
  const isOther = (noted: Remains) => JSON.stringify(noted) !== JSON.stringify(remains);
  remember(installation, "remains", (recall(installation, "remains") ?? []).filter(isOther));
}

/** Removes an incomplete upload in small steps, so that other clients can write and this one can answer in between. */
export async function removeUpload({ organisation }: Pick<Context, "organisation">, id: string): Promise<void> {
  for (;;) {
    const begun = performance.now();
    const part = organisation.commit(
      (change) =>
        change.row`
          DELETE FROM file_parts WHERE rowid = (SELECT rowid FROM file_parts WHERE file = ${id} LIMIT 1) RETURNING place`,
    );
    if (!part) break;
    await rest(2 * (performance.now() - begun));
  }
  organisation.commit((change) => change.run`DELETE FROM files WHERE id = ${id}`);
}

/** Called at the start, when there are no transfers. What fails is tried again at the next start. */
export function removeAllRemains(context: Context): void {
  const { installation, dataDir, log } = context;
  const failed = (error: unknown) => log.note(3, `[engine] remains of transfers stay: ${error}`);
  try {
    rmSync(join(dataDir, "packing"), { recursive: true, force: true });
    for (const remains of recall(installation, "remains") ?? []) {
      if ("upload" in remains) {
        removeUpload(context, remains.upload)
          .then(() => forget(installation, remains))
          .catch(failed);
      } else {
        rmSync(remains.file, { force: true });
        forget(installation, remains);
      }
    }
  } catch (error) {
    failed(error);
  }
}
