import { randomUUID } from "node:crypto";
import type { FramePlace, WebFrameId } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";
import { atMost } from "./limits.ts";
import { installScriptBridge } from "./scriptBridge.ts";
import { isUsed, tell, type View } from "./views.ts";

/** The channel for messages between our page and web pages. */
const CHANNEL = "workbenchEvent";
/** The name of the function that our script uses to send messages. It is random, so that web pages cannot call it. */
const NAME = `frame-${randomUUID()}`;
const LONGEST_MESSAGE = 1_000_000;
const MESSAGES_A_SECOND = 200;

/** Runs in each document before the site's own scripts, because those could replace functions that it needs. */
const SCRIPT = `{
  const name = ${JSON.stringify(NAME)};
  const toHost = globalThis[name];
  delete globalThis[name];
  const { stringify } = JSON;
  const listeners = [];
  addEventListener(name, (event) => {
    event.stopImmediatePropagation();
    for (const hear of listeners) hear(event.detail);
  });
  if (toHost) (${installScriptBridge})({
    send(message) {
      const text = stringify(message);
      if (text.length > ${LONGEST_MESSAGE}) throw new RangeError("The message is too long");
      toHost(text);
    },
    hear: (listener) => void listeners.push(listener),
  });
}`;

interface Frame {
  session: string;
  /** The browser's id for the frame, which stays the same when the frame loads something else. */
  name: string;
  /** The id of the frame's document. It is never used again for another one. */
  id: WebFrameId;
  origin: string;
  /** How often the address has changed without loading a new document. */
  moves: number;
  /** Files that the frame may show, by address. Each is available only during the visit for which it was given. */
  grantedFiles: Map<string, { path: string; view: View; visit: string }>;
}

/**
 * Carries messages between our page and each document of a view. An answer goes only to the document that has asked.
 */
export function followFrames(devtools: DevTools) {
  const frames = new Map<string, Frame>();
  const limits = new WeakMap<View, () => boolean>();
  const ignore = () => {}; // the document has gone meanwhile
  const keyOf = (session: string | undefined, context: number) => `${session} ${context}`;
  const named = (name: string | undefined) => [...frames.values()].find((frame) => frame.name === name);
  const withId = (id: WebFrameId) => [...frames.values()].find((frame) => frame.id === id);

  devtools.on("Runtime.executionContextCreated", ({ context: { id: context, uniqueId, origin, auxData } }, session) => {
    const frame = {
      session: session ?? "",
      name: auxData.frameId,
      id: uniqueId,
      origin,
      moves: 0,
      grantedFiles: new Map(),
    };
    if (auxData.isDefault) frames.set(keyOf(session, context), frame);
  });
  devtools.on("Runtime.executionContextDestroyed", ({ executionContextId }, session) =>
    frames.delete(keyOf(session, executionContextId)),
  );
  const forget = (session: string | undefined) => {
    for (const [id, frame] of frames) if (frame.session === session) frames.delete(id);
  };
  devtools.on("Runtime.executionContextsCleared", (_, session) => forget(session));

  /** The current visit. It changes whenever the view's page goes to another address. */
  function visitOf(view: View): string {
    const page = named(view.page?.target);
    return `${page?.id} ${page?.moves}`;
  }

  return {
    binding: NAME,
    forget,
    /** To be called when the page's address has changed without loading a new document. */
    moved(view: View): void {
      const page = named(view.page?.target);
      if (page) page.moves += 1;
    },
    /** The session of a frame, by the browser's id for it. */
    sessionOf: (name: string) => named(name)?.session,
    /** Runs the expression in each document and returns the results. */
    async inAll(isWanted: (session: string) => boolean, expression: string): Promise<unknown[]> {
      const wanted = [...frames.values()].filter(({ session }) => isWanted(session));
      const answers = wanted.map(({ id, session }) =>
        devtools
          .send("Runtime.evaluate", { expression, uniqueContextId: id, returnByValue: true }, session)
          .then(({ result }) => result.value, ignore),
      );
      return Promise.all(answers);
    },
    /** To be called for each page and frame before it runs any script. */
    equip(session: string): void {
      devtools.send("Runtime.addBinding", { name: NAME }, session).catch(ignore);
      devtools.send("Page.addScriptToEvaluateOnNewDocument", { source: SCRIPT }, session).catch(ignore);
    },
    hear(view: View, payload: string, context: number, session: string | undefined): void {
      const frame = frames.get(keyOf(session, context));
      const isAllowed = limits.get(view) ?? atMost(MESSAGES_A_SECOND, 1000);
      limits.set(view, isAllowed);
      const message = payload.length <= LONGEST_MESSAGE ? readMessage(payload) : undefined;
      if (!frame || message === undefined || !isAllowed()) return;
      if (asksForMenu(message)) {
        if (!view.isMenuWanted) return;
        view.isMenuWanted = false;
      }
      const origin = frame.origin.startsWith("http") ? frame.origin : "null";
      const from = { frame: frame.id, origin, isPage: frame.name === view.page?.target, visit: visitOf(view) };
      const used = { uses: view.uses, isUsed: isUsed(view), isInSight: false };
      view.arrival.then(() => tell(view, "message", { channel: CHANNEL, args: [message], ...from, ...used }));
    },
    grantFile: (view: View, { frame, visit }: FramePlace, address: string, path: string) =>
      withId(frame)?.grantedFiles.set(address.toLowerCase(), { path, view, visit }),
    /** The path of the file that a frame may currently show under this address. */
    grantedFile(name: string, address: string): string | undefined {
      const file = named(name)?.grantedFiles.get(address.toLowerCase());
      return file && file.visit === visitOf(file.view) ? file.path : undefined;
    },
    async send(id: WebFrameId, channel: string, message: unknown): Promise<void> {
      const frame = withId(id);
      if (!frame || channel !== CHANNEL) return;
      const detail = JSON.stringify(message ?? null);
      const expression = `void dispatchEvent(new CustomEvent(${JSON.stringify(NAME)}, { detail: ${detail} }))`;
      await devtools.send("Runtime.evaluate", { expression, uniqueContextId: id }, frame.session).catch(ignore);
    },
  };
}

const asksForMenu = (message: unknown) =>
  typeof message === "object" && message !== null && "cmdName" in message && message.cmdName === "contextmenu";

/** Reads a message of a web page, which may contain anything. */
function readMessage(payload: string): unknown {
  try {
    return JSON.parse(payload);
  } catch {
    return undefined;
  }
}
