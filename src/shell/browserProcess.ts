import { type ChildProcess, type StdioOptions, spawn } from "node:child_process";
import { mkdirSync, readFileSync, readlinkSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { isDeepStrictEqual } from "node:util";
import { type Failure, failureOf } from "../common/trouble.ts";
import { DevTools } from "./devtools.ts";
import { utf8Environment } from "./utf8Environment.ts";

const NOWHERE = "http://127.0.0.1:9";

/**
 * Switches that keep the browser from showing anything of its own and from connecting to servers of its maker. The
 * browser warns of some, such as `--gaia-url` and `--enable-blink-features`, by a bar in the window, but not if it runs
 * as root.
 */
const QUIET = [
  "--ozone-platform=x11",
  "--no-first-run",
  "--no-default-browser-check",
  "--password-store=basic",
  "--hide-crash-restore-bubble",
  "--disable-session-crashed-bubble",
  "--noerrdialogs",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-domain-reliability",
  "--disable-breakpad",
  "--disable-client-side-phishing-detection",
  "--disable-default-apps",
  "--disable-component-extensions-with-background-pages",
  "--no-pings",
  "--disable-pinch",
  "--autoplay-policy=no-user-gesture-required",
  "--overscroll-history-navigation=0",
  // Our pages never go back to a page that was left. A foreign one would come back without what it was given, such as
  // functions of the client and buttons in its header, and would not ask for that again.
  "--disable-back-forward-cache",
  "--disable-search-engine-choice-screen",
  // Says that the machine is too slow for language models. Otherwise the browser would measure this three minutes after
  // its start, in a process that then stays.
  "--optimization-guide-performance-class=2",
  `--gaia-config-contents=${JSON.stringify({ urls: { gaia_url: { url: NOWHERE } } })}`,
  `--component-updater=url-source=${NOWHERE}/`,
  "--optimization-guide-service-get-models-url=https://127.0.0.1:9/",
  `--disable-features=${[
    "Translate",
    "MediaRouter",
    "DialMediaRouteProvider",
    "OptimizationHints",
    "OptimizationGuideModelDownloading",
    "OptimizationHintsFetching",
    "OptimizationTargetPrediction",
    "GlobalMediaControls",
    "AutofillServerCommunication",
    "NetworkTimeServiceQuerying",
    "CertificateTransparencyComponentUpdater",
    "InterestFeedContentSuggestions",
    "DeferRendererTasksAfterInput", // otherwise a page hears one frame late that a sent message is in its journal
    "RenderDocument", // otherwise the drawing would be set up again for each page that a window loads
    "PersistentHistograms", // 4 MB of statistics for each start, stored for an upload that never happens
  ].join(",")}`,
];

/** Settings by section. */
type Preferences = Record<string, object>;

const PREFERENCES = {
  browser: {
    custom_chrome_frame: false,
    enable_spellchecking: false,
    check_default_browser: false,
    has_seen_welcome_page: true,
  },
  spellcheck: { dictionaries: [] },
  translate: { enabled: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { enabled: false, profile_enabled: false, credit_card_enabled: false },
  payments: { can_make_payment_enabled: false },
  download: { prompt_for_download: false, directory_upgrade: true },
  download_bubble: { partial_view_enabled: false },
  signin: { allowed: false, allowed_on_next_startup: false },
  safebrowsing: { enabled: false },
  search: { suggest_enabled: false },
  alternate_error_pages: { enabled: false },
  net: { network_prediction_options: 2 },
  session: { restore_on_startup: 5 },
  // Earlier versions let a key enlarge pages, and none led back. The browser keeps that for each site.
  partition: { per_host_zoom_levels: {} },
  profile: {
    exit_type: "Normal",
    cookie_controls_mode: 0,
    password_manager_enabled: false,
    password_manager_leak_detection: false,
  },
};

const PREFERENCES_FILE = "Default/Preferences";
const LOCKS = ["SingletonLock", "SingletonSocket", "SingletonCookie"];
const PORT_FILE = "DevToolsActivePort";

export interface BrowserOptions {
  profileDir: string;
  firstPage: string;
  switches: string[];
  /** Added to those that keep the browser quiet. */
  preferences?: Preferences;
  /**
   * The language of the browser's own dialogs, if the distribution has installed it. The desktop's language if left
   * out.
   */
  language?: string;
  /** Allows the client to add its own extensions. */
  hasExtensions?: boolean;
  /** Opens the debugging port on loopback, by which tests look into the windows. */
  debuggingPort: boolean;
  /** Added to the variables of this process. */
  env?: NodeJS.ProcessEnv;
}

export interface BrowserEnd extends Failure {
  /** True if the end of the display or session has ended the browser. */
  wasAsked: boolean;
}

export interface BrowserProcess {
  process: ChildProcess;
  exited: Promise<BrowserEnd>;
}

export interface Browser extends BrowserProcess {
  devtools: DevTools;
}

/**
 * KDE makes GTK load modules that follow the desktop's colours, and the browser crashes in them when the colours
 * change. GTK looks in this folder first, and finds files of the same names that it cannot load.
 */
const GTK_PATH = [join(import.meta.dirname, "gtk"), process.env.GTK_PATH].filter(Boolean).join(":");

const PROGRAM = process.env.KELVO_BROWSER ?? "chromium";
const AS_ROOT = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];

/** Starts a browser that is driven by the calling thread. */
export function startBrowser(options: BrowserOptions): Browser {
  const browser = launchBrowser(options, ["pipe", "pipe"]);
  const [, , , toBrowser, fromBrowser] = browser.process.stdio;
  return { ...browser, devtools: new DevTools(toBrowser as Writable, fromBrowser as Readable) };
}

/** `pipes`: from the first the browser reads its commands, and to the second it writes its answers. */
export function launchBrowser(options: BrowserOptions, pipes: ["pipe", "pipe"] | [number, number]): BrowserProcess {
  const { profileDir, firstPage, switches, preferences, language, hasExtensions, debuggingPort, env } = options;
  endLeftover(profileDir);
  rmSync(join(profileDir, PORT_FILE), { force: true });
  writePreferences(profileDir, preferences);
  const browser = spawn(
    PROGRAM,
    [
      "--remote-debugging-pipe",
      ...(debuggingPort ? ["--remote-debugging-port=0"] : []),
      `--user-data-dir=${profileDir}`,
      ...QUIET,
      hasExtensions ? "--enable-unsafe-extension-debugging" : "--disable-extensions",
      ...AS_ROOT,
      ...switches,
      `--app=${firstPage}`,
    ],
    {
      stdio: ["ignore", "ignore", "ignore", ...pipes],
      env: { ...utf8Environment(), ...env, GTK_PATH, ...(language && { LANGUAGE: language }) },
    },
  );
  return {
    process: browser,
    exited: new Promise((resolve) => {
      browser.once("exit", (code) => {
        removeLocks(profileDir);
        resolve({ wasAsked: code === 0, reason: "The browser has ended" });
      });
      browser.once("error", (error: NodeJS.ErrnoException) => {
        const failure = failureOf(error);
        if (error.code === "ENOENT") failure.trouble = "missing";
        resolve({ wasAsked: false, ...failure });
      });
    }),
  };
}

/**
 * Starts the browser again with an address. This process passes the address to the running browser and ends. If that
 * one is just ending, the new process would become the browser itself; then it ends when its pipe closes.
 */
export function openAnotherWindow(profileDir: string, address: string): ChildProcess {
  // Without these switches it may ask for a key ring of the desktop, and replace our settings by the distribution's
  // first ones.
  const quiet = ["--ozone-platform=x11", "--password-store=basic", "--no-first-run"];
  const args = ["--remote-debugging-pipe", `--user-data-dir=${profileDir}`, ...quiet, ...AS_ROOT];
  const stdio: StdioOptions = ["ignore", "ignore", "ignore", "pipe", "pipe"];
  return spawn(PROGRAM, [...args, `--app=${address}`], { stdio }).on("error", () => {});
}

/**
 * Ends the browser of a client that was killed. If it were still running, it would take our start for a request to open
 * a second window.
 */
function endLeftover(profileDir: string) {
  const lock = join(profileDir, "SingletonLock");
  const pid = Number(readLink(lock)?.split("-").at(-1));
  if (!pid) return;
  if (isBrowserOf(profileDir, pid)) {
    try {
      process.kill(pid, "SIGKILL");
    } catch {
      // it has ended meanwhile
    }
    while (readText(`/proc/${pid}/cmdline`)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5);
  }
  removeLocks(profileDir);
}

/**
 * Removes the locks that a killed browser leaves in its profile, and in a temporary folder that contains nothing else.
 */
function removeLocks(profileDir: string) {
  const socket = readLink(join(profileDir, "SingletonSocket"));
  const folders = socket ? [profileDir, dirname(socket)] : [profileDir];
  try {
    for (const folder of folders) for (const name of LOCKS) rmSync(join(folder, name), { force: true });
    if (socket) rmdirSync(dirname(socket));
  } catch {
    // the temporary folder has been emptied since
  }
}

export function isBrowserOf(profileDir: string, pid: number): boolean {
  return readText(`/proc/${pid}/cmdline`)?.includes(profileDir) === true;
}

/** Written at each start, because the profile can belong to an earlier version or have lost its settings. */
function writePreferences(profileDir: string, given: Preferences = {}) {
  const file = join(profileDir, PREFERENCES_FILE);
  const kept = readPreferences(file);
  const preferences: Record<string, unknown> = { ...kept };
  for (const [section, values] of [...Object.entries(PREFERENCES), ...Object.entries(given)])
    preferences[section] = typeof values === "object" ? { ...(preferences[section] as object), ...values } : values;
  if (kept && isDeepStrictEqual(kept, preferences)) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(preferences));
}

/** Undefined before the first start, and if a full disk or a power failure has left an incomplete file. */
function readPreferences(file: string): Preferences | undefined {
  try {
    return JSON.parse(readText(file) ?? "");
  } catch {
    return undefined;
  }
}

/** The debugging port, which the browser has chosen itself. */
export function debuggingPortOf(profileDir: string): number | undefined {
  return Number(readText(join(profileDir, PORT_FILE))?.split("\n")[0]) || undefined;
}

function readText(file: string): string | undefined {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return undefined;
  }
}

function readLink(file: string): string | undefined {
  try {
    return readlinkSync(file);
  } catch {
    return undefined;
  }
}
