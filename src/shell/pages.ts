import type { WindowId } from "../bridge/ids.ts";
import type { XWindow } from "./xConnection.ts";

/** A window of the client with its page, by the names that the browser and the window system have for them. */
export interface Page {
  id: WindowId;
  window: XWindow;
  target: string;
  session: string;
  /** Script contexts of our own page; those of frames inside it are strangers. */
  ownContexts: Set<number>;
  canHear: boolean;
  unheard: string[];
  /** Where the page is about to go. It may go to our own pages only. */
  goesTo?: string;
  /** What could be seen of the display when the page asked, until it has loaded it. Never on disk. */
  screen?: Buffer;
  /** The host closes the window, so it is not asked. */
  mayClose: boolean;
}

export const pages = new Map<WindowId, Page>();

const pageBy = (has: (page: Page) => boolean) => [...pages.values()].find(has);
export const pageOfWindow = (window: XWindow | undefined) => pageBy((page) => page.window === window);
export const pageOfTarget = (target: string) => pageBy((page) => page.target === target);
export const pageOfSession = (session: string | undefined) => pageBy((page) => page.session === session);
