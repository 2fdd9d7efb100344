import { rmSync } from "node:fs";
import { join } from "node:path";
import type { Context } from "../context.ts";
import { recall, remember } from "../profile/facts.ts";

/** What lies around of a transfer that did not end: parts in the organisation's file, or half a file on this machine. */
export type Remains = { upload: string } | { file: string };

type Stores = Pick<Context, "installation" | "organisation">;

/** To be told before a transfer begins, in case the program is killed. Answers what to call when it has ended. */
export function expectRemains({ installation }: Stores, remains: Remains): () => void {
  const all = () => recall(installation, "remains") ?? [];
  remember(installation, "remains", [...all(), remains]);
  const isOther = (noted: Remains) => JSON.stringify(noted) !== JSON.stringify(remains);
  return () => remember(installation, "remains", all().filter(isOther));
}

export function removeRemains({ organisation }: Stores, remains: Remains): void {
  if ("file" in remains) rmSync(remains.file, { force: true });
  else {
    organisation.commit((change) => {
      change.run`DELETE FROM file_parts WHERE file = ${remains.upload}`;
      change.run`DELETE FROM files WHERE id = ${remains.upload}`;
    });
  }
}

/** At a start, when nothing is on its way. What fails now is tried again at the next. */
export function removeAllRemains(context: Context): void {
  const { installation, dataDir, log } = context;
  try {
    rmSync(join(dataDir, "packing"), { recursive: true, force: true });
    const all = recall(installation, "remains") ?? [];
    for (const remains of all) removeRemains(context, remains);
    if (all.length > 0) remember(installation, "remains", []);
  } catch (error) {
    log.note(3, `[engine] remains of transfers stay: ${error}`);
  }
}
