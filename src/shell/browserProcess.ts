import { type ChildProcess, type StdioOptions, spawn } from "node:child_process";
import { mkdirSync, readFileSync, readlinkSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { isDeepStrictEqual } from "node:util";
import { type Failure, failureOf } from "../common/trouble.ts";
import { withAllLetters } from "./allLetters.ts";
import { DevTools } from "./devtools.ts";

const NOWHERE = "http://127.0.0.1:9";

/**
 * Together these keep the browser from showing anything of its own and from calling anywhere. Of some switches, such
 * as `--gaia-url` and `--enable-blink-features`, it warns by a bar in the window, though not when root starts it.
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
  "--disable-back-forward-cache", // nobody goes back to a page that was left
  "--disable-search-engine-choice-screen",
  // "Too slow for language models": three minutes after its start it would find out, in a process that then stays.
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
    "RenderDocument", // each page that a window loads would have all its drawing set up anew
    "PersistentHistograms", // 4 MB of figures for each start, kept for an upload that never comes
  ].join(",")}`,
];

/** By section. */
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
  /** Beside those that keep the browser quiet. */
  preferences?: Preferences;
  /** Of its own boxes, where the distribution has brought it along. Without one it is the desktop's. */
  language?: string;
  /** Lets us add extensions of our own. */
  hasExtensions?: boolean;
  /** Opens the debugging port on loopback, for tests that look into the windows. */
  debuggingPort: boolean;
  /** Beside the variables of this process. */
  env?: NodeJS.ProcessEnv;
}

export interface BrowserEnd extends Failure {
  /** By whoever ends the display, or the session on it. */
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
 * KDE has GTK load modules that follow the desktop's colours, and the browser dies of them when these change. GTK looks
 * here first, and finds under their names what it cannot load.
 */
const GTK_PATH = [join(import.meta.dirname, "gtk"), process.env.GTK_PATH].filter(Boolean).join(":");

const PROGRAM = process.env.KELVO_BROWSER ?? "chromium";
const AS_ROOT = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];

/** A browser that is driven by the thread that starts it. */
export function startBrowser(options: BrowserOptions): Browser {
  const browser = launchBrowser(options, ["pipe", "pipe"]);
  const [, , , toBrowser, fromBrowser] = browser.process.stdio;
  return { ...browser, devtools: new DevTools(toBrowser as Writable, fromBrowser as Readable) };
}

/** `pipes`: where it reads its orders, and where it writes its answers. */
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
      env: { ...withAllLetters(), ...env, GTK_PATH, ...(language && { LANGUAGE: language }) },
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
 * A further start hands its address to the browser that runs, and ends. Should that one be just ending, the new one
 * runs itself: then it goes with its pipe, which is ours.
 */
export function openAnotherWindow(profileDir: string, address: string): ChildProcess {
  // Else it may ask for a key ring of the desktop, and put the distribution's first settings in the place of ours.
  const quiet = ["--ozone-platform=x11", "--password-store=basic", "--no-first-run"];
  const args = ["--remote-debugging-pipe", `--user-data-dir=${profileDir}`, ...quiet, ...AS_ROOT];
  const stdio: StdioOptions = ["ignore", "ignore", "ignore", "pipe", "pipe"];
  return spawn(PROGRAM, [...args, `--app=${address}`], { stdio }).on("error", () => {});
}

/**
 * A browser whose host was killed may still be on its way out. It would take our start for a second window of its
 * own, so it has to be gone first.
 */
function endLeftover(profileDir: string) {
  const lock = join(profileDir, "SingletonLock");
  const pid = Number(readLink(lock)?.split("-").at(-1));
  if (!pid) return;
  if (isBrowserOf(profileDir, pid)) {
    try {
      process.kill(pid, "SIGKILL");
    } catch {
      // it has just gone by itself
    }
    while (readText(`/proc/${pid}/cmdline`)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5);
  }
  removeLocks(profileDir);
}

/** A browser that was killed leaves them in its profile, and in a temporary folder that holds nothing else. */
function removeLocks(profileDir: string) {
  const socket = readLink(join(profileDir, "SingletonSocket"));
  const folders = socket ? [profileDir, dirname(socket)] : [profileDir];
  try {
    for (const folder of folders) for (const name of LOCKS) rmSync(join(folder, name), { force: true });
    if (socket) rmdirSync(dirname(socket));
  } catch {
    // the machine has emptied its temporary folder since
  }
}

export function isBrowserOf(profileDir: string, pid: number): boolean {
  return readText(`/proc/${pid}/cmdline`)?.includes(profileDir) === true;
}

/** They hold from this start on, also in a profile of an earlier version, or one that has lost them. */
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

/** Nothing before the first start, and when a full disk or a power cut has left half a file. */
function readPreferences(file: string): Preferences | undefined {
  try {
    return JSON.parse(readText(file) ?? "");
  } catch {
    return undefined;
  }
}

/** The debugging port that the browser chose for itself. */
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
