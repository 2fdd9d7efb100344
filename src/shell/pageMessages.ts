import { deflateSync } from "node:zlib";
import { FROM_HOST, PAGE_ORIGIN } from "../common/wire.ts";
import type { DevTools } from "./devtools.ts";
import { PAGE_GUARD } from "./pageGuard.ts";
import { type Page, pageOfSession } from "./pages.ts";
import { report } from "./report.ts";

/**
 * Longer texts are compressed. The browser checks each letter of a message on the thread that also handles keys and
 * clicks of all windows.
 */
const PACKED_ABOVE = 100_000;

export type PageMessages = ReturnType<typeof hearPages>;

/** Carries messages between pages and host. */
export function hearPages(devtools: DevTools) {
  devtools.on("Runtime.executionContextCreated", ({ context }, session) => {
    const page = pageOfSession(session);
    const { isDefault, frameId } = context.auxData;
    if (page && isDefault && frameId === page.target && context.origin === PAGE_ORIGIN)
      page.ownContexts.add(context.id);
  });

  devtools.on("Runtime.executionContextsCleared", (_, session) => {
    const page = pageOfSession(session);
    if (!page) return;
    page.ownContexts.clear();
    page.canHear = false;
    page.goesTo = undefined; // the page has arrived there
  });

  devtools.on("Runtime.bindingCalled", ({ payload, executionContextId }, session) => {
    const page = pageOfSession(session);
    if (!page) return;
    const from = page.ownContexts.has(executionContextId) ? "own" : "embedded";
    if (payload !== "") report("fromPage", page.id, from, executionContextId, payload);
    else if (from === "own") pageCanHear(page);
  });

  function pageCanHear(page: Page) {
    page.canHear = true;
    // The browser calls a `beforeunload` handler only in pages that the person has used. `userGesture` makes it believe
    // that.
    devtools.send("Runtime.evaluate", { expression: PAGE_GUARD, userGesture: true }, page.session).catch(() => {});
    for (const text of page.unheard.splice(0)) tell(page, text);
    report("domReady", page.id);
  }

  function tell(page: Page, text: string, contextId?: number) {
    const expression =
      text.length > PACKED_ABOVE
        ? `${FROM_HOST}("${deflateSync(text, { level: 1 }).toString("base64")}", true)`
        : `${FROM_HOST}(${JSON.stringify(text)})`;
    // the page or frame has closed meanwhile
    devtools.send("Runtime.evaluate", { expression, contextId }, page.session).catch(() => {});
  }

  return {
    /** Sends the text, or keeps it until the page can receive messages. */
    send(page: Page, text: string) {
      if (page.canHear) tell(page, text);
      else page.unheard.push(text);
    },
    answer: (page: Page, document: number, text: string) => tell(page, text, document),
  };
}
