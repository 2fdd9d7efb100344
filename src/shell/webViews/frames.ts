import { randomUUID } from "node:crypto";
import type { FramePlace, WebFrameId } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";
import { atMost } from "./limits.ts";
import { installScriptBridge } from "./scriptBridge.ts";
import { tell, type View } from "./views.ts";

/** Our own page speaks with pages of strangers on this one. */
const CHANNEL = "workbenchEvent";
/** Known to our script alone. */
const NAME = `frame-${randomUUID()}`;
const LONGEST_MESSAGE = 1_000_000;
const MESSAGES_A_SECOND = 200;

/** Runs before a document's own scripts, which may change whatever they find. */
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
  /** The browser's own name for it, whatever it shows. */
  name: string;
  /** Of its document. No other one ever gets it. */
  id: WebFrameId;
  origin: string;
  /** How often it has gone elsewhere within its document. */
  moves: number;
  /** Files that it may show, by address, with the visit in which it has got them. */
  lent: Map<string, { path: string; view: View; visit: string }>;
}

/** The road between our page and every single document of a view. Answers go to whoever has asked. */
export function followFrames(devtools: DevTools) {
  const frames = new Map<string, Frame>();
  const limits = new WeakMap<View, () => boolean>();
  const ignore = () => {}; // it has gone meanwhile
  const keyOf = (session: string | undefined, context: number) => `${session} ${context}`;
  const named = (name: string | undefined) => [...frames.values()].find((frame) => frame.name === name);
  const withId = (id: WebFrameId) => [...frames.values()].find((frame) => frame.id === id);

  devtools.on("Runtime.executionContextCreated", ({ context: { id: context, uniqueId, origin, auxData } }, session) => {
    const frame = { session: session ?? "", name: auxData.frameId, id: uniqueId, origin, moves: 0, lent: new Map() };
    if (auxData.isDefault) frames.set(keyOf(session, context), frame);
  });
  devtools.on("Runtime.executionContextDestroyed", ({ executionContextId }, session) =>
    frames.delete(keyOf(session, executionContextId)),
  );
  const forget = (session: string | undefined) => {
    for (const [id, frame] of frames) if (frame.session === session) frames.delete(id);
  };
  devtools.on("Runtime.executionContextsCleared", (_, session) => forget(session));

  /** Changes whenever the view's page goes elsewhere. */
  function visitOf(view: View): string {
    const page = named(view.page?.target);
    return `${page?.id} ${page?.moves}`;
  }

  return {
    binding: NAME,
    forget,
    /** The view's page has gone elsewhere within its document. */
    moved(view: View): void {
      const page = named(view.page?.target);
      if (page) page.moves += 1;
    },
    /** By the browser's own name for a frame. */
    sessionOf: (name: string) => named(name)?.session,
    /** What the expression comes to in each document. */
    async inAll(isWanted: (session: string) => boolean, expression: string): Promise<unknown[]> {
      const wanted = [...frames.values()].filter(({ session }) => isWanted(session));
      const answers = wanted.map(({ id, session }) =>
        devtools
          .send("Runtime.evaluate", { expression, uniqueContextId: id, returnByValue: true }, session)
          .then(({ result }) => result.value, ignore),
      );
      return Promise.all(answers);
    },
    /** To be called for each page and frame before it runs anything. */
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
      const { uses } = view;
      view.arrival.then(() => tell(view, "message", { channel: CHANNEL, args: [message], ...from, uses }));
    },
    lend: (view: View, { frame, visit }: FramePlace, address: string, path: string) =>
      withId(frame)?.lent.set(address.toLowerCase(), { path, view, visit }),
    /** The file that a frame may show under this address now. */
    lentTo(name: string, address: string): string | undefined {
      const file = named(name)?.lent.get(address.toLowerCase());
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

/** Strangers write it. */
function readMessage(payload: string): unknown {
  try {
    return JSON.parse(payload);
  } catch {
    return undefined;
  }
}
