import { withoutQuery } from "../common/urlHelper.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { Instance } from "./instance.ts";
import { APP_SCHEME } from "./options.ts";
import type { RequestTable } from "./requestTable.ts";

/** Marks links by which the drive client starts this one for itself. */
const DRIVE_MARK = "zoqclouddisk";
/** The link by which the drive client starts this one in the background: no window should stay open. */
const HIDDEN_START = `${APP_SCHEME}://${DRIVE_MARK}/launch?hide=true`;
const HIDE_AFTER_MS = 500;

interface Surroundings {
  instance: Instance;
  table: RequestTable;
  /** The link with which the client was started. */
  link: string | undefined;
  mainWindow(): ShellWindow | undefined;
  presentMainWindow(): void;
  putAway(): void;
  log(text: string): void;
}

/** Passes links of the app scheme to the main window. Its frame opens them, so they wait until that is loaded. */
export function serveStartLinks(surroundings: Surroundings): { waiting(): string | undefined } {
  const { instance, table, mainWindow, presentMainWindow, putAway, log } = surroundings;
  let pending = surroundings.link;
  let startsHidden = pending === HIDDEN_START;
  let frameReady = false;
  let isLoginAwaited = false;
  if (pending) log(` [first blood] ${JSON.stringify(withoutQuery(pending))}`);

  function deliver(): void {
    if (!frameReady || !pending) return;
    mainWindow()?.send("urljump", pending);
    pending = undefined;
  }

  const frameGone = () => {
    frameReady = false;
  };

  const loginGone = () => {
    isLoginAwaited = false;
  };

  table.listen({
    awaitLoginLink: ({ window }, isAwaited) => {
      isLoginAwaited = isAwaited;
      if (isAwaited) window.once("dom-ready", loginGone);
    },
    sideNavListenerReady: ({ window }) => {
      frameReady = true;
      window.once("dom-ready", frameGone); // the page is being loaded again
      deliver();
    },
    sideNavListenerGone: frameGone,
    notifyCaboraHideWindow: () => {
      if (startsHidden) setTimeout(putAway, HIDE_AFTER_MS);
      startsHidden = false;
    },
  });

  instance.onSecondStart((lastArgument) => {
    presentMainWindow();
    const link = lastArgument ?? "";
    if (!isReadable(link) || !link.includes(APP_SCHEME) || link.includes(DRIVE_MARK)) return;
    log(`[2rd]${JSON.stringify(withoutQuery(link))}`);
    if (isLoginAwaited && URL.parse(link)?.searchParams.has("code")) {
      isLoginAwaited = false; // once only: any web page can open such a link
      mainWindow()?.send("urljump", link);
      return;
    }
    pending = link;
    deliver();
  });

  return { waiting: () => pending };
}

function isReadable(text: string): boolean {
  try {
    return decodeURIComponent(text) !== "";
  } catch {
    return false;
  }
}
