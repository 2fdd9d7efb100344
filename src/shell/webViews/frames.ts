import { randomUUID } from "node:crypto";
import type { WebFrameId } from "../../bridge/webView.ts";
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
  context: number;
  origin: string;
  id: string;
}

/** The road between our page and every single document of a view. Answers go to whoever has asked. */
export function followFrames(devtools: DevTools) {
  const frames = new Map<WebFrameId, Frame>();
  const limits = new WeakMap<View, () => boolean>();
  const ignore = () => {}; // it has gone meanwhile
  const idOf = (session: string | undefined, context: number) => `${session} ${context}`;

  devtools.on("Runtime.executionContextCreated", ({ context: { id: context, origin, auxData } }, session = "") => {
    if (auxData.isDefault) frames.set(idOf(session, context), { session, context, origin, id: auxData.frameId });
  });
  devtools.on("Runtime.executionContextDestroyed", ({ executionContextId }, session) =>
    frames.delete(idOf(session, executionContextId)),
  );
  const forget = (session: string | undefined) => {
    for (const [id, frame] of frames) if (frame.session === session) frames.delete(id);
  };
  devtools.on("Runtime.executionContextsCleared", (_, session) => forget(session));

  return {
    binding: NAME,
    forget,
    /** By the browser's own name for a frame. */
    sessionOf: (id: string) => [...frames.values()].find((frame) => frame.id === id)?.session,
    /** To be called for each page and frame before it runs anything. */
    equip(session: string): void {
      devtools.send("Runtime.addBinding", { name: NAME }, session).catch(ignore);
      devtools.send("Page.addScriptToEvaluateOnNewDocument", { source: SCRIPT }, session).catch(ignore);
    },
    hear(view: View, payload: string, context: number, session: string | undefined): void {
      const id = idOf(session, context);
      const frame = frames.get(id);
      const isAllowed = limits.get(view) ?? atMost(MESSAGES_A_SECOND, 1000);
      limits.set(view, isAllowed);
      const message = payload.length <= LONGEST_MESSAGE ? readMessage(payload) : undefined;
      if (!frame || message === undefined || !isAllowed()) return;
      if (asksForMenu(message)) {
        if (!view.isMenuWanted) return;
        view.isMenuWanted = false;
      }
      const origin = frame.origin.startsWith("http") ? frame.origin : "null";
      const isMainFrame = frame.id === view.page?.target;
      tell(view, "message", { channel: CHANNEL, args: [message], frame: id, origin, isMainFrame });
    },
    async send(id: WebFrameId, channel: string, message: unknown): Promise<void> {
      const frame = frames.get(id);
      if (!frame || channel !== CHANNEL) return;
      const detail = JSON.stringify(message ?? null);
      const expression = `void dispatchEvent(new CustomEvent(${JSON.stringify(NAME)}, { detail: ${detail} }))`;
      await devtools.send("Runtime.evaluate", { expression, contextId: frame.context }, frame.session).catch(ignore);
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
