import { customizationConfig } from "./customizationConfig.ts";
import type { ValueOf } from "./valueOf.ts";

/** From where a web page was opened. */
export const BrowserFromType = {
  /** A link in a message, a card and so on. */
  default: 0,
  webview: 1,
  /** A tab of a workbench that is moved into its own window. */
  workbenchTag: 2,
  workbench: 3,
  /** A link in a window that shows a workbench. */
  workbenchApp: 4,
} as const;
export type BrowserFromType = ValueOf<typeof BrowserFromType>;

export const MOST_BROWSER_WINDOWS = 3;
/** The answer when there are as many already. */
export const TOO_MANY_BROWSER_WINDOWS = -2;

/** Whether an address is opened in a window of its own instead of a tab. */
export function opensAlone(url: string, prefixes: readonly string[] = customizationConfig.singleWindowUrls): boolean {
  const address = URL.parse(url)?.href;
  // Compared as complete addresses: "https://a.example" must not match "https://a.example.com/".
  return prefixes.some((prefix) => address?.startsWith(new URL(prefix).href));
}
