import type { WindowId } from "../bridge/ids.ts";
import type { XWindow } from "./xConnection.ts";

/** A window of the client and its page, with the ids that browser and display use for them. */
export interface Page {
  id: WindowId;
  window: XWindow;
  target: string;
  session: string;
  /** The script contexts of our own page. Messages from other contexts come from embedded pages. */
  ownContexts: Set<number>;
  canHear: boolean;
  unheard: string[];
  /** The address that the page is about to load. Only our own pages are allowed. */
  goesTo?: string;
  /** The picture for a screenshot, until the page has loaded it. It is never written to disk. */
  screen?: Buffer;
  /** Whether the host has decided to close the window. Then it is not asked again. */
  mayClose: boolean;
}

export const pages = new Map<WindowId, Page>();

const pageBy = (has: (page: Page) => boolean) => [...pages.values()].find(has);
export const pageOfWindow = (window: XWindow | undefined) => pageBy((page) => page.window === window);
export const pageOfTarget = (target: string) => pageBy((page) => page.target === target);
export const pageOfSession = (session: string | undefined) => pageBy((page) => page.session === session);
