/** The page for markup.test.ts. It records which addresses are opened, and which scripts in texts have run. */
import { installPageHelpers } from "../src/bridge/pageHelpers.ts";
import { registGlobalHandler } from "../src/renderer/lib/links/clicks.ts";
import { converToLinkMsg } from "../src/renderer/lib/links/convert.ts";
import { escapeXSSHTML } from "../src/renderer/lib/markup.ts";

const page = {
  converToLinkMsg,
  escapeXSSHTML,
  opened: [] as unknown[],
  attacks: 0,
};

declare global {
  var linkPage: typeof page;
  /** The function that scripts in texts try to call. */
  var attack: () => void;
}

globalThis.linkPage = page;
globalThis.attack = () => page.attacks++;

const ignore = () => {};
installPageHelpers({
  send: ignore,
  on: ignore,
  // The engine allows every address.
  once: (_, hear) => hear({ code: 0, data: {} }),
  off: ignore,
  invokeSync: ignore,
  invoke: async (name, ...args) => page.opened.push([name, ...args]),
});
registGlobalHandler();
