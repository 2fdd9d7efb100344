import { randomUUID } from "node:crypto";
import type { DevTools } from "../devtools.ts";
import type { WebPermission } from "../webSession.ts";
import { askHost } from "./hostQuestions.ts";
import type { View } from "./views.ts";

export const PERMISSIONS: readonly WebPermission[] = [
  "camera",
  "microphone",
  "geolocation",
  "clipboard-read",
  "notifications",
];

/** Known to our script alone. Pages would gain nothing by it: it only says that an answer has come. */
const NAME = `wish-${randomUUID()}`;

/** Runs before a page's own scripts: a call that needs a permission waits until the host has heard of it. */
const SCRIPT = `{
  const ask = globalThis[${JSON.stringify(NAME)}];
  delete globalThis[${JSON.stringify(NAME)}];
  const waiting = new Map();
  let last = 0;
  addEventListener(${JSON.stringify(NAME)}, ({ detail }) => {
    waiting.get(detail)?.();
    waiting.delete(detail);
  });
  const wish = (permissions) => new Promise((answered) => {
    waiting.set(++last, answered);
    ask(JSON.stringify([last, permissions]));
  });
  const replace = (type, name, call) => {
    const own = type?.[name];
    if (own) type[name] = call(own);
  };
  const later = (...permissions) => (own) => async function (...args) {
    await wish(permissions);
    return own.apply(this, args);
  };

  replace(globalThis.MediaDevices?.prototype, "getUserMedia", (own) => async function (...args) {
    const permissions = [args[0]?.video && "camera", args[0]?.audio && "microphone"].filter(Boolean);
    if (permissions.length > 0) await wish(permissions);
    return own.apply(this, args);
  });
  replace(globalThis.Clipboard?.prototype, "read", later("clipboard-read"));
  replace(globalThis.Clipboard?.prototype, "readText", later("clipboard-read"));
  replace(globalThis.Notification, "requestPermission", later("notifications"));

  const places = globalThis.Geolocation?.prototype;
  const watches = new Map();
  replace(places, "getCurrentPosition", (own) => function (...args) {
    wish(["geolocation"]).then(() => own.apply(this, args));
  });
  replace(places, "watchPosition", (own) => function (...args) {
    const id = watches.size + 1;
    watches.set(id, undefined);
    wish(["geolocation"]).then(() => watches.get(id) === null || watches.set(id, own.apply(this, args)));
    return id;
  });
  replace(places, "clearWatch", (own) => function (id) {
    if (watches.get(id)) own.call(this, watches.get(id));
    watches.set(id, null);
  });
}`;

/** What a site may use beside its own page. Nothing at first: the host decides when its page asks. */
export function followWishes(devtools: DevTools) {
  const set = (name: WebPermission, setting: "granted" | "denied", origin?: string) =>
    devtools.send("Browser.setPermission", { permission: { name }, setting, origin });
  const granted = new Map<View, { origin: string; permissions: Set<WebPermission> }>();

  return {
    binding: NAME,
    /** To be called for each page and frame before it runs anything. */
    equip(session: string): void {
      const ignore = () => {}; // it has gone already
      devtools.send("Runtime.addBinding", { name: NAME }, session).catch(ignore);
      devtools.send("Page.addScriptToEvaluateOnNewDocument", { source: SCRIPT }, session).catch(ignore);
    },

    /** A page, or a frame in it, asks. A frame uses what its page may. */
    async hear(view: View, payload: string, context: number, session: string | undefined): Promise<void> {
      const [id, wanted] = readWish(payload);
      const origin = URL.parse(view.state.url)?.origin ?? "null";
      if (wanted.length > 0 && view.options.session === "webview" && origin !== "null") {
        const mayUse = await askHost("mayUse", { view: view.id, origin, permissions: wanted }).catch(() => false);
        if (mayUse && URL.parse(view.state.url)?.origin === origin) {
          const known = granted.get(view) ?? { origin, permissions: new Set() };
          granted.set(view, known);
          for (const name of wanted) known.permissions.add(name);
          await Promise.all(wanted.map((name) => set(name, "granted", origin)));
        }
      }
      const expression = `dispatchEvent(new CustomEvent(${JSON.stringify(NAME)}, { detail: ${id} }))`;
      await devtools.send("Runtime.evaluate", { expression, contextId: context }, session).catch(() => {});
    },

    /** The view shows another site by now, or nothing any more: what its page was given ends with the visit. */
    async endVisit(view: View): Promise<void> {
      const ended = granted.get(view);
      granted.delete(view);
      if (!ended) return;
      // Another of its pages may be in the middle of a call.
      const others = [...granted.values()].filter(({ origin }) => origin === ended.origin);
      const over = [...ended.permissions].filter((name) => !others.some(({ permissions }) => permissions.has(name)));
      await Promise.all(over.map((name) => set(name, "denied", ended.origin)));
    },
  };
}

/** Strangers write it. */
function readWish(payload: string): [id: number, permissions: WebPermission[]] {
  const given: unknown = JSON.parse(payload);
  const [id, names] = Array.isArray(given) ? given : [];
  return [Number(id), Array.isArray(names) ? PERMISSIONS.filter((name) => names.includes(name)) : []];
}
