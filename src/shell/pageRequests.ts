/*
 * Answers the requests that the browser has paused, choosing by origin first and then by path.
 * Most answers go out at once through `answer`. Two kinds stay paused until the host acts: the
 * first document of a window that is being opened, until `letLoad`, and a synchronous question,
 * until `answerWaitingPage` is called with the number that was reported for it.
 */
import { KEEPER_PATH, LOCAL_PATH, PAGE_ORIGIN, SCREEN_PATH, SYNCHRONOUS_PATH } from "../common/wire.ts";
import type { DevTools } from "./devtools.ts";
import { type PageFile, readLocalFile, readPageFile } from "./pageFiles.ts";
import { pageOfTarget } from "./pages.ts";
import type { WorkerOptions } from "./protocol.ts";
import { report } from "./report.ts";

const KEEPER: PageFile = { code: 200, headers: { "Content-Type": "text/html" }, body: Buffer.alloc(0) };
const SECRET_PICTURE = { "Content-Type": "image/png", "Cache-Control": "no-store" };
const FORBIDDEN: PageFile = { code: 403, headers: {}, body: Buffer.alloc(0) };

export type PageRequests = ReturnType<typeof serveRequests>;

/** Answers the requests of pages: files, and synchronous questions. */
export function serveRequests(devtools: DevTools, { pagesDir, localDir }: WorkerOptions) {
  /** Pages of windows that are being opened. Their first document waits until the host can receive messages from it. */
  const waitingDocuments = new Map<string, PromiseWithResolvers<void>>();
  // From the number reported to the host to the browser's id of the paused request.
  const waitingPages = new Map<number, string>();
  let lastRequest = 0;

  // Creates the promise for whichever side comes first, the paused request or `letLoad`, so that
  // both get the same one.
  function documentOf(target: string): PromiseWithResolvers<void> {
    const known = waitingDocuments.get(target) ?? Promise.withResolvers<void>();
    waitingDocuments.set(target, known);
    return known;
  }

  devtools.on("Fetch.requestPaused", async ({ requestId, frameId, request, resourceType }) => {
    const { origin, pathname } = new URL(request.url);
    // Compares the frame with the targets of our windows, so a request from a frame embedded in a
    // page finds no window and is refused below where one is required.
    const ownWindow = pageOfTarget(frameId);
    if (origin !== PAGE_ORIGIN) {
      // Only documents of other origins get here. Our own windows never leave our pages.
      const refused = devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      refused.catch(() => {}); // the page has given the request up
    } else if (pathname === SYNCHRONOUS_PATH) {
      if (!ownWindow || request.method !== "POST") return answer(requestId, FORBIDDEN);
      const number = ++lastRequest;
      // Stored before the report goes out, so the number can be found when the answer comes. The
      // first question gets number 1.
      waitingPages.set(number, requestId);
      report("synchronous", ownWindow.id, "own", number, request.postData ?? "");
    } else if (pathname.startsWith(`${LOCAL_PATH}/`)) {
      const isShown = resourceType === "Image" || resourceType === "Media";
      const { Range } = request.headers;
      answer(
        requestId,
        ownWindow && isShown ? await readLocalFile(localDir, pathname, resourceType, Range) : FORBIDDEN,
      );
    } else if (pathname === SCREEN_PATH) {
      // The picture is handed out once: it is dropped after the answer, and a second request gets
      // 403.
      const body = ownWindow?.screen;
      answer(requestId, body ? { code: 200, headers: SECRET_PICTURE, body } : FORBIDDEN);
      if (ownWindow) ownWindow.screen = undefined;
    } else if (pathname === KEEPER_PATH) {
      answer(requestId, KEEPER);
    } else {
      // Only documents wait, and only while their window is not yet among the pages. Their scripts
      // could otherwise send messages before the host can receive them.
      if (resourceType === "Document" && !ownWindow) await documentOf(frameId).promise;
      answer(requestId, await readPageFile(pagesDir, pathname));
    }
  });

  function answer(requestId: string, { code, headers, body }: PageFile) {
    const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }));
    devtools
      .send("Fetch.fulfillRequest", {
        requestId,
        responseCode: code,
        responseHeaders,
        body: body.toString("base64"),
      })
      .catch(() => {}); // the page has closed meanwhile
  }

  return {
    /** Lets the page load, because the host can receive its messages now. */
    letLoad(target: string) {
      documentOf(target).resolve();
      // A request that waits already holds the promise, so removing the entry does not leave it
      // stuck.
      waitingDocuments.delete(target);
    },
    answerWaitingPage(number: number, text: string) {
      const requestId = waitingPages.get(number);
      waitingPages.delete(number);
      // An unknown number, or one that was answered before, is ignored.
      if (!requestId) return;
      answer(requestId, { code: 200, headers: { "Content-Type": "application/json" }, body: Buffer.from(text) });
    },
  };
}
