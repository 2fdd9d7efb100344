import { execFileSync } from "node:child_process";
import { closeSync, mkdtempSync, openSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { KEEPER_PATH, PAGE_ORIGIN } from "../common/wire.ts";
import { type BrowserProcess, launchBrowser } from "./browserProcess.ts";
import type { BrowserPipes, WorkerOptions } from "./protocol.ts";

export interface OwnBrowser extends BrowserProcess {
  /** For the thread that drives it. */
  pipes: BrowserPipes;
}

/** The browser of foreign pages has none of these: any page there would get the screen unasked. */
const FOR_CALLS = [
  "--allow-loopback-in-peer-connection", // without any network there is no other address
  "--auto-select-screen-capture-source", // the first screen, without a question; never a window or a page
];

/**
 * The browser of this client. It takes longest to start, so it is on its way before anything is loaded that only has
 * to be there when it is: the thread that drives it, too.
 */
export function startOwnBrowser(options: WorkerOptions): OwnBrowser {
  const { orders, answers } = makePipes();
  const browser = launchBrowser(
    {
      ...options,
      switches: [...options.switches, ...FOR_CALLS, ...options.callDevices.switches],
      // An address of our own from the start: otherwise later windows would show an address bar.
      firstPage: `${PAGE_ORIGIN}${KEEPER_PATH}`,
      env: ownFolders(options),
    },
    [orders.reading, answers.writing],
  );
  for (const end of [orders.reading, answers.writing]) closeSync(end);
  return { ...browser, pipes: { toBrowser: orders.writing, fromBrowser: answers.reading } };
}

/** Without a folder of its own the browser would use that of the person's own one, and obey the settings there. */
export const ownFolders = ({ crashDir }: WorkerOptions) => ({ BREAKPAD_DUMP_LOCATION: crashDir });

/** Those that Node makes for a process can only be used by the thread that has started it. */
function makePipes() {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-pipes-"));
  const [orders, answers] = [join(folder, "orders"), join(folder, "answers")];
  execFileSync("mkfifo", [orders, answers]);
  const pipes = { orders: openPipe(orders), answers: openPipe(answers) };
  rmSync(folder, { recursive: true });
  return pipes;
}

function openPipe(file: string) {
  const both = openSync(file, "r+"); // else each end would wait for the other
  const ends = { reading: openSync(file, "r"), writing: openSync(file, "w") };
  closeSync(both);
  return ends;
}
