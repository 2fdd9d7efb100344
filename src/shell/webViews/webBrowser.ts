/**
 * The browser for foreign pages. It has its own profile, separate from the browser of the client's windows, and is
 * restricted to showing pages.
 */
import { workerData } from "node:worker_threads";
import { startBrowser } from "../browserProcess.ts";
import type { WebWorkerData } from "./protocol.ts";

export const options = workerData as WebWorkerData;

/** The origin of our own empty pages. No real site can have it. */
export const KEEPER_ORIGIN = "https://keeper.invalid";

const PREFERENCES = {
  // Without this, a link to another program would open a box of the browser that blocks the page.
  policy: {
    // This machine, in all ways in which its address can be written.
    url_blocklist: ["*", "127.0.0.1", "localhost", "[::1]", "0.0.0.0", "[::]", "[::ffff:7f00:1]", "[::ffff:0:0]"],
    url_allowlist: [
      "http://*",
      "https://*",
      "about:*",
      "data:*",
      "blob:*",
      "devtools://*",
      "chrome://print/*",
      "chrome-untrusted://*",
    ],
  },
  hardware: { screen_capture_enabled: false },
  ssl: { error_override_allowed: false },
};

/** Pages of strangers make no sound before a click, unlike our own. The last of two equal switches counts. */
const QUIET = "--autoplay-policy=document-user-activation-required";

/** The languages that sites are told, whatever language the browser itself has. */
const LANGUAGES = [
  `--accept-lang=${options.language.replace("_", "-")},${options.language.slice(0, 2)}`,
  "--enable-features=LangAttributeAwareFormControlUI", // date fields use the language of the page
];

export const browser = startBrowser({
  ...options,
  switches: [...options.switches, ...LANGUAGES, QUIET],
  preferences: PREFERENCES,
  hasExtensions: true,
  firstPage: `${KEEPER_ORIGIN}/`,
});
