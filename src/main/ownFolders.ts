import { chmodSync, statSync } from "node:fs";
import { dirname } from "node:path";
import type { StartOptions } from "./options.ts";

/**
 * Keeps other users of the machine out of the client's folders, also where an administrator or a backup has made them.
 * Whoever may write into a folder, or into the organisation's file in it, is let in on purpose: several accounts can
 * share an organisation.
 *
 * A umask would not do. It would also hold for files that people save elsewhere, and for programs that the client opens.
 */
export function closeOwnFolders({
  ownFolders,
  organisationFile,
}: Pick<StartOptions, "ownFolders" | "organisationFile">): void {
  for (const folder of ownFolders) {
    try {
      const mode = modeOf(folder);
      const shared = folder === dirname(organisationFile) ? mode | modeOf(organisationFile) : mode;
      const closed = mode & ~((shared & 0o020 ? 0 : 0o070) | (shared & 0o002 ? 0 : 0o007));
      if (closed !== mode) chmodSync(folder, closed);
    } catch {
      // It belongs to another account, or its disk has no such rights.
    }
  }
}

const modeOf = (path: string): number => (statSync(path, { throwIfNoEntry: false })?.mode ?? 0) & 0o7777;
