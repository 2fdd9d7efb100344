import { execFileSync } from "node:child_process";
import { closeSync, mkdtempSync, openSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { KEEPER_PATH, PAGE_ORIGIN } from "../common/wire.ts";
import { type BrowserProcess, launchBrowser } from "./browserProcess.ts";
import type { BrowserPipes, WorkerOptions } from "./protocol.ts";

export interface OwnBrowser extends BrowserProcess {
  /** For the thread that drives the browser. */
  pipes: BrowserPipes;
}

/** Only for the client's own browser. With these switches, any foreign page could record the screen without asking. */
const FOR_CALLS = [
  "--allow-loopback-in-peer-connection", // without a network there is no other address
  "--auto-select-screen-capture-source", // takes the first screen without asking, never a window or a page
];

/**
 * Starts the browser of this client. It takes longer than everything else, so this comes before other modules are
 * loaded, even the thread that drives it.
 */
export function startOwnBrowser(options: WorkerOptions): OwnBrowser {
  const { orders, answers } = makePipes();
  const browser = launchBrowser(
    {
      ...options,
      switches: [...options.switches, ...FOR_CALLS, ...options.callDevices.switches],
      // The first page has one of our addresses, because otherwise later windows would show an address bar.
      firstPage: `${PAGE_ORIGIN}${KEEPER_PATH}`,
      env: ownFolders(options),
    },
    [orders.reading, answers.writing],
  );
  for (const end of [orders.reading, answers.writing]) closeSync(end);
  return { ...browser, pipes: { toBrowser: orders.writing, fromBrowser: answers.reading } };
}

/** Without a folder of its own, the browser would use the one of the person's browser and its settings. */
export const ownFolders = ({ crashDir }: WorkerOptions) => ({ BREAKPAD_DUMP_LOCATION: crashDir });

/**
 * Makes the pipes by hand, because those that Node makes for a process can only be used by the thread that has started
 * it.
 */
function makePipes() {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-pipes-"));
  const [orders, answers] = [join(folder, "orders"), join(folder, "answers")];
  execFileSync("mkfifo", [orders, answers]);
  const pipes = { orders: openPipe(orders), answers: openPipe(answers) };
  rmSync(folder, { recursive: true });
  return pipes;
}

function openPipe(file: string) {
  const both = openSync(file, "r+"); // otherwise each end would wait until the other one is opened
  const ends = { reading: openSync(file, "r"), writing: openSync(file, "w") };
  closeSync(both);
  return ends;
}
