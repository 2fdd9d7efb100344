import { customizationConfig } from "./customizationConfig.ts";
import type { ValueOf } from "./valueOf.ts";

/** Who wants a web page to be shown. */
export const BrowserFromType = {
  /** A link of a message, a card or the like. */
  default: 0,
  webview: 1,
  /** A tab that leaves its workbench for a window of its own. */
  workbenchTag: 2,
  workbench: 3,
  /** A link in a window that shows a workbench. */
  workbenchApp: 4,
} as const;
export type BrowserFromType = ValueOf<typeof BrowserFromType>;

export const TOO_MANY_BROWSER_WINDOWS = -2;

/** Whether what a page opens there has a window of its own, in place of a tab. */
export function opensAlone(url: string, prefixes: readonly string[] = customizationConfig.singleWindowUrls): boolean {
  const address = URL.parse(url)?.href;
  // A whole address: "https://a.example" is no beginning of "https://a.example.com/".
  return prefixes.some((prefix) => address?.startsWith(new URL(prefix).href));
}
