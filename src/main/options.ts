import { homedir } from "node:os";
import { join, resolve, sep } from "node:path";
import { parseArgs } from "node:util";

export const APP_SCHEME = "dezaziduze";

export interface StartOptions {
  dataDir: string;
  /** The folder for the browser's crash reports. */
  crashDir: string;
  organisationFile: string;
  /** The data folder, and the one that holds those of all profiles and the usual organisation if it is used. */
  ownFolders: string[];
  /** Whether this is the person's usual client, not one with a profile or data folder of its own. */
  isPersonsOwn: boolean;
  trial: boolean;
  /** Whether a window and the page of the menus are made in advance, so that they open at once. */
  keepsReserve: boolean;
  /** The link of the app scheme with which the client was started. */
  link: string | undefined;
}

export function readOptions(args: string[], env: NodeJS.ProcessEnv): StartOptions {
  const { values, positionals } = parseArgs({
    args,
    allowPositionals: true,
    options: {
      profile: { type: "string" },
      "data-dir": { type: "string" },
      organisation: { type: "string" },
      trial: { type: "boolean", default: false },
    },
  });
  const { profile, "data-dir": dataDir, organisation, trial } = values;
  if (profile !== undefined && !/^[\w-]+$/.test(profile)) throw new Error(`A profile's name is a word: ${profile}`);
  const home = join(env.XDG_DATA_HOME || join(homedir(), ".local/share"), "kelvo");
  const last = positionals.at(-1);
  const ownDir = resolve(dataDir ?? join(home, profile ?? "default"));
  const organisationFile = resolve(organisation ?? join(home, "organisation.db"));
  const isHomeUsed = [ownDir, organisationFile].some((path) => path.startsWith(home + sep));
  return {
    dataDir: ownDir,
    ownFolders: isHomeUsed ? [home, ownDir] : [ownDir],
    crashDir: join(ownDir, "crashes"),
    organisationFile,
    isPersonsOwn: profile === undefined && dataDir === undefined && !trial,
    trial,
    keepsReserve: env.KELVO_RESERVE !== "none",
    link: last && isLink(last) ? last : undefined,
  };
}

export function isLink(argument: string): boolean {
  return argument.includes(`${APP_SCHEME}://`);
}
