import { withoutQuery } from "../common/urlHelper.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { Instance } from "./instance.ts";
import { APP_SCHEME } from "./options.ts";
import type { RequestTable } from "./requestTable.ts";

/** Links that the drive client opens for itself. */
const DRIVE_MARK = "zoqclouddisk";
/** With this one the drive client starts us for its own needs: nobody has asked for a window. */
const HIDDEN_START = `${APP_SCHEME}://${DRIVE_MARK}/launch?hide=true`;
const HIDE_AFTER_MS = 500;

interface Surroundings {
  instance: Instance;
  table: RequestTable;
  /** The link that this start came with. */
  link: string | undefined;
  mainWindow(): ShellWindow | undefined;
  presentMainWindow(): void;
  putAway(): void;
  log(text: string): void;
}

/** Brings links of the app scheme to the main window: its frame has to be there to follow them. */
export function serveStartLinks(surroundings: Surroundings): void {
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
      window.once("dom-ready", frameGone); // the page was loaded anew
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
      isLoginAwaited = false; // anybody can make more of them
      mainWindow()?.send("urljump", link);
      return;
    }
    pending = link;
    deliver();
  });
}

function isReadable(text: string): boolean {
  try {
    return decodeURIComponent(text) !== "";
  } catch {
    return false;
  }
}
