import { flushCompileCache } from "node:module";
import { join } from "node:path";
import { failureOf } from "../common/trouble.ts";
import { openEngine } from "../engine/index.ts";
import { startOwnBrowser } from "../shell/ownBrowser.ts";
import { callDevices } from "./callDevices.ts";
import { gpuMode } from "./gpuMode.ts";
import { claimInstance } from "./instance.ts";
import { readOptions, type StartOptions } from "./options.ts";
import { closeOwnFolders } from "./ownFolders.ts";

/** Engine and browser take longest to start, so they are started before everything else is loaded. */
export async function start(args: string[], pagesDir: string): Promise<void> {
  const options = optionsOrEnd(args);
  const shellOptions = {
    profileDir: join(options.dataDir, "browser"),
    pagesDir,
    localDir: options.dataDir,
    crashDir: options.crashDir,
    switches: gpuMode.switches,
    callDevices: callDevices(options.trial, process.env),
    debuggingPort: options.trial,
  };
  const begin = async () => {
    const instance = await claimInstance(options.dataDir, args.at(-1));
    closeOwnFolders(options);
    if (!instance) tellOfRunningClient(options);
    return instance && { instance, engine: openEngine(options), browser: startOwnBrowser(shellOptions) };
  };
  const begun = await begin().catch(async (error) => {
    const { tellFailure } = await import("./failure.ts");
    tellFailure(failureOf(error), !options.trial);
  });
  if (!begun) process.exit();

  // The desktop means by these the click that has started the client. Programs that inherited them would seem to answer
  // that old click, and some desktops open such windows behind all others.
  delete process.env.DESKTOP_STARTUP_ID;
  delete process.env.XDG_ACTIVATION_TOKEN;
  const { instance, engine, browser } = begun;
  const { startShell } = await import("../shell/index.ts");
  const shell = startShell(browser, shellOptions);
  const { startClient } = await import("./client.ts");
  await startClient(options, { instance, engine, shell });
  flushCompileCache(); // written now, because a client that is killed could not do it later
}

function optionsOrEnd(args: string[]): StartOptions {
  try {
    return readOptions(args, process.env);
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exit(2);
  }
}

/** Starts by links, and those from the desktop's menu, have no terminal on which somebody waits for a word. */
function tellOfRunningClient({ link }: StartOptions): void {
  if (link || !process.stdout.isTTY) return;
  console.log(
    "Kelvo runs already, and shows its window. To change to a newer version, quit there with Ctrl+Q and start again.",
  );
}
