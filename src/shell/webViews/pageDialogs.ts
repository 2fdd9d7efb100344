import type { DevTools } from "../devtools.ts";
import type { View } from "./views.ts";

interface Surroundings {
  devtools: DevTools;
  viewOf(session: string | undefined): View | undefined;
  sessionOfFrame(frame: string): string | undefined;
  /** Prepares a page again that has forgotten what it was told. */
  equip(session: string): void;
}

/**
 * The browser shows message boxes of a page itself, with the name of the site. Boxes of pages that nobody can see are
 * answered here.
 */
export function followDialogs({ devtools, viewOf, sessionOfFrame, equip }: Surroundings) {
  /** The pages in which a box of a frame from another site is open, by the session of that frame. */
  const ofFrames = new Map<string, string>();
  const ignore = () => {}; // the page has gone meanwhile

  devtools.on("Page.javascriptDialogOpening", ({ type, frameId }, session) => {
    const owner = sessionOfFrame(frameId);
    if (session && owner && owner !== session) ofFrames.set(owner, session);
    if (viewOf(session)) return;
    // The page was closed, or its window has not been shown yet.
    const accept = type === "beforeunload";
    devtools.send("Page.handleJavaScriptDialog", { accept }, session).catch(ignore);
  });

  devtools.on("Page.javascriptDialogClosed", (_, session) => {
    for (const [owner, page] of ofFrames) if (page === session) ofFrames.delete(owner);
  });

  /**
   * A page may remove a frame whose box is still open. The browser crashes if it has to report that this box was
   * answered. So it reports nothing while the page goes to its own address, which closes the box.
   */
  devtools.on("Target.detachedFromTarget", async ({ sessionId }) => {
    const page = ofFrames.get(sessionId);
    if (!page) return;
    ofFrames.delete(sessionId);
    devtools.send("Page.disable", {}, page).catch(ignore);
    const expression = `history.replaceState(history.state, "")`;
    await devtools.send("Runtime.evaluate", { expression }, page).catch(ignore);
    equip(page);
  });
}
