import { statSync } from "node:fs";
import { isUnreachable, noConnection } from "../answers.ts";
import type { Organisation } from "./organisation.ts";

const LOOK_EVERY_MS = 1000;

/**
 * The organisation's file is the server. It is out of reach while it takes no changes, and while it is not in its
 * place: an open file would still take messages then, which nobody might ever find. What it holds can be read on.
 */
export function watchConnection(organisation: Organisation, tell: (isReachable: boolean) => void): Organisation {
  const opened = identityOf(organisation.file);
  const isInPlace = () => identityOf(organisation.file) === opened;
  let isReachable = true;

  function note(isNow: boolean): void {
    if (isNow === isReachable) return;
    isReachable = isNow;
    // Each wait for a file that is known to be locked would hold up all reading too.
    organisation.setPatient(isNow);
    tell(isNow);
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

  const clock = setInterval(() => {
    try {
      if (!isReachable || !isInPlace()) commit(() => {});
    } catch {
      // Still away.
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
