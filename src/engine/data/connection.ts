import { existsSync, rmSync, statSync } from "node:fs";
import { hasContent } from "../../fileSystem/places.ts";
import { isUnreachable, noConnection } from "../answers.ts";
import type { Organisation } from "./organisation.ts";
import { realPlaceOf } from "./ownLog.ts";
import { isOpenAnywhere, lookForReplacement } from "./replacement.ts";

const LOOK_EVERY_MS = 1000;

interface Listeners {
  tell(isReachable: boolean): void;
  /** A copy has taken the file's place. The client has to start anew to use it. */
  tellReplaced(): void;
}

/**
 * Watches whether the organisation's file can be used, and refuses changes while it cannot. That is so while it is
 * locked, and while it is no longer in its place: it is still open then and would take messages, but nobody would find
 * them. Reading goes on. A copy that takes its place may differ from what pages show, so it is opened by a new start of
 * the client.
 */
export function watchConnection(
  organisation: Organisation,
  { tell, tellReplaced }: Partial<Listeners> = {},
): Organisation {
  const opened = identityOf(organisation.file);
  const isInPlace = () => identityOf(organisation.file) === opened;
  const isReplaced = lookForReplacement(
    organisation.file,
    organisation.row<{ id: string }>`SELECT id FROM organisation`?.id ?? "",
  );
  let isReachable = true;

  function note(isNow: boolean): void {
    if (isNow === isReachable) return;
    isReachable = isNow;
    // While the file is known to be locked, nobody waits long for it: reading would have to wait too.
    organisation.setPatient(isNow);
    tell?.(isNow);
  }

  const commit: Organisation["commit"] = (work) => {
    if (!isInPlace()) {
      note(false);
      throw noConnection();
    }
    try {
      const result = organisation.commit(work);
      note(true);
      return result;
    } catch (error) {
      if (isUnreachable(error)) note(false);
      throw error;
    }
  };

  /**
   * When the file is moved away its write-ahead log stays, and SQLite would apply it to an older copy and damage that.
   * So it is emptied, unless another client has opened the copy: then the log belongs to that.
   */
  function awaitCopy(): void {
    if (isInPlace()) return;
    const isUsed = isOpenAnywhere(organisation.file);
    if (!isUsed) {
      organisation.emptyLog();
      // Whoever opens the copy would share the log with this client, which still has the former file open.
      if (existsSync(organisation.file) && !isOpenAnywhere(organisation.file)) removeLog(organisation.file);
    }
    if ((isUsed || !hasContent(`${realPlaceOf(organisation.file)}-wal`)) && isReplaced()) tellReplaced?.();
  }

  function reconnect(): void {
    if (!isReachable || !isInPlace()) commit(() => {});
  }

  const clock = setInterval(() => {
    for (const attempt of [reconnect, awaitCopy]) {
      try {
        attempt();
      } catch {
        // It is still out of reach.
      }
    }
  }, LOOK_EVERY_MS);

  return {
    ...organisation,
    commit,
    close() {
      clearInterval(clock);
      organisation.close();
    },
  };
}

function removeLog(file: string): void {
  for (const end of ["-wal", "-shm"]) rmSync(realPlaceOf(file) + end, { force: true });
}

/** Other clients know a file and its log by their paths. If one of them is another file, they do not see the changes. */
function identityOf(file: string): string {
  return [file, `${realPlaceOf(file)}-wal`]
    .map((part) => statSync(part, { bigint: true, throwIfNoEntry: false })?.ino)
    .join();
}
