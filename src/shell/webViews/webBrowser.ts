/** The browser of foreign pages: it shares nothing with the client's own, and can do nothing but show pages. */
import { workerData } from "node:worker_threads";
import { startBrowser } from "../browserProcess.ts";
import type { WebWorkerData } from "./protocol.ts";

export const options = workerData as WebWorkerData;

/** Of its own empty pages. No site has it. */
export const KEEPER_ORIGIN = "https://keeper.invalid";

const PREFERENCES = {
  // Else a link to another program opens a box that blocks the page.
  policy: {
    // In every way in which its address can be written.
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

/** As sites and their fields know it, whatever texts the distribution has brought along for the browser itself. */
const LANGUAGES = [
  `--accept-lang=${options.language.replace("_", "-")},${options.language.slice(0, 2)}`,
  "--enable-features=LangAttributeAwareFormControlUI", // dates are written as on the rest of the page
];

export const browser = startBrowser({
  ...options,
  switches: [...options.switches, ...LANGUAGES],
  preferences: PREFERENCES,
  hasExtensions: true,
  firstPage: `${KEEPER_ORIGIN}/`,
});
