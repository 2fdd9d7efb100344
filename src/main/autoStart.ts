import { existsSync, mkdirSync, rmSync, symlinkSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { DESKTOP_ENTRY } from "./appScheme.ts";
import type { RequestTable } from "./requestTable.ts";

/**
 * Starts the client with the desktop, if the person wants that: the desktop starts what has an entry in its autostart
 * folder. Ours is a link to the entry that also opens links of the app scheme.
 */
export function serveAutoStart(table: RequestTable, log: (text: string) => void): void {
  const { XDG_DATA_HOME, XDG_CONFIG_HOME } = process.env;
  const entry = join(XDG_DATA_HOME || join(homedir(), ".local/share"), "applications", DESKTOP_ENTRY);
  const link = join(XDG_CONFIG_HOME || join(homedir(), ".config"), "autostart", DESKTOP_ENTRY);

  function turn(on: boolean): void {
    try {
      rmSync(link, { force: true });
      if (!on) return;
      mkdirSync(dirname(link), { recursive: true });
      symlinkSync(entry, link);
    } catch (error) {
      log(`[app] start at sign-in not changed: ${error}`);
    }
  }

  table.listen({ openAutoStart: () => turn(true), closeAutoStart: () => turn(false) });
  table.answer({ starts_with_desktop: () => existsSync(link) });
}
