import { statSync } from "node:fs";
import { hasContent } from "../../fileSystem/places.ts";
import { isUnreachable, noConnection } from "../answers.ts";
import type { Organisation } from "./organisation.ts";
import { isOpenAnywhere, lookForReplacement } from "./replacement.ts";

const LOOK_EVERY_MS = 1000;

interface Listeners {
  tell(isReachable: boolean): void;
  /** A new start would find a copy. */
  tellReplaced(): void;
}

/**
 * The organisation's file is the server. It is out of reach while it takes no changes, and while it is not in its
 * place: an open file would still take messages then, which nobody might ever find. What it holds can be read on.
 * A copy that takes its place may hold less or more than what pages show: it is for the next start to open.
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
    // Each wait for a file that is known to be locked would hold up all reading too.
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
   * The log stays when the file goes, and would be taken for that of any copy: it spoils an older one. It is emptied
   * before anybody has begun to use the copy; from then on it belongs to that.
   */
  function awaitCopy(): void {
    if (isInPlace()) return;
    const isUsed = isOpenAnywhere(organisation.file);
    if (!isUsed) organisation.emptyLog();
    if ((isUsed || !hasContent(`${organisation.file}-wal`)) && isReplaced()) tellReplaced?.();
  }

  function reconnect(): void {
    if (!isReachable || !isInPlace()) commit(() => {});
  }

  const clock = setInterval(() => {
    for (const attempt of [reconnect, awaitCopy]) {
      try {
        attempt();
      } catch {
        // Still away.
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

function identityOf(file: string): bigint | undefined {
  try {
    return statSync(file, { bigint: true }).ino;
  } catch {
    return undefined;
  }
}
