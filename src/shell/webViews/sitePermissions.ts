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

/**
 * The name of the function by which our script asks. Pages could gain nothing from it, because it only reports that an
 * answer has arrived.
 */
const NAME = `permission-${randomUUID()}`;

/** Runs before a page's own scripts. Functions that need a permission wait until the host has decided. */
const SCRIPT = `{
  const ask = globalThis[${JSON.stringify(NAME)}];
  delete globalThis[${JSON.stringify(NAME)}];
  const waiting = new Map();
  const decided = new Set();
  let last = 0;
  addEventListener(${JSON.stringify(NAME)}, ({ detail }) => {
    waiting.get(detail)?.();
    waiting.delete(detail);
  });
  const askFor = (permissions) => new Promise((answered) => {
    waiting.set(++last, answered);
    ask(JSON.stringify([last, permissions]));
  }).then(() => permissions.forEach((name) => decided.add(name)));
  const replace = (type, name, call) => {
    const own = type?.[name];
    if (own) type[name] = call(own);
  };
  const later = (...permissions) => (own) => async function (...args) {
    await askFor(permissions);
    return own.apply(this, args);
  };

  replace(globalThis.MediaDevices?.prototype, "getUserMedia", (own) => async function (...args) {
    const permissions = [args[0]?.video && "camera", args[0]?.audio && "microphone"].filter(Boolean);
    if (permissions.length > 0) await askFor(permissions);
    return own.apply(this, args);
  });
  replace(globalThis.Clipboard?.prototype, "read", later("clipboard-read"));
  replace(globalThis.Clipboard?.prototype, "readText", later("clipboard-read"));
  replace(globalThis.Notification, "requestPermission", later("notifications"));

  // The browser refuses whatever nobody has decided yet. Many pages would not even ask then.
  const beforeAsking = (type, field, undecided, nameOf) => {
    const { get, ...rest } = (type && Object.getOwnPropertyDescriptor(type, field)) ?? {};
    if (get) Object.defineProperty(type, field, {
      ...rest,
      get() {
        const state = get.call(this);
        const name = nameOf(this);
        return state === "denied" && ${JSON.stringify(PERMISSIONS)}.includes(name) && !decided.has(name) ? undecided : state;
      },
    });
  };
  beforeAsking(globalThis.Notification, "permission", "default", () => "notifications");
  const names = new WeakMap(); // the browser's own names for them differ from those that pages use
  beforeAsking(globalThis.PermissionStatus?.prototype, "state", "prompt", (status) => names.get(status));
  replace(globalThis.Permissions?.prototype, "query", (own) => async function (...args) {
    const status = await own.apply(this, args);
    names.set(status, args[0].name);
    return status;
  });

  // They would open the browser's own dialogs, which it refuses. Without them pages use file fields and downloads.
  for (const name of ["showOpenFilePicker", "showSaveFilePicker", "showDirectoryPicker"]) delete globalThis[name];

  // The browser takes the client for a robot, because that drives it. Many sites turn robots away.
  const driven = globalThis.Navigator && Object.getOwnPropertyDescriptor(Navigator.prototype, "webdriver");
  if (driven) Object.defineProperty(Navigator.prototype, "webdriver", { ...driven, get: () => false });

  const places = globalThis.Geolocation?.prototype;
  const watches = new Map();
  replace(places, "getCurrentPosition", (own) => function (...args) {
    askFor(["geolocation"]).then(() => own.apply(this, args));
  });
  replace(places, "watchPosition", (own) => function (...args) {
    const id = watches.size + 1;
    watches.set(id, undefined);
    askFor(["geolocation"]).then(() => watches.get(id) === null || watches.set(id, own.apply(this, args)));
    return id;
  });
  replace(places, "clearWatch", (own) => function (id) {
    if (watches.get(id)) own.call(this, watches.get(id));
    watches.set(id, null);
  });
}`;

/** Manages the permissions of sites. At first they have none, and the host decides when a page asks. */
export function managePermissions(devtools: DevTools) {
  const set = (name: WebPermission, setting: "granted" | "denied", origin?: string) =>
    devtools.send("Browser.setPermission", { permission: { name }, setting, origin });
  const granted = new Map<View, { origin: string; permissions: Set<WebPermission> }>();

  return {
    binding: NAME,
    /** To be called for each page and frame before it runs any script. */
    equip(session: string): void {
      const ignore = () => {}; // the page has gone meanwhile
      devtools.send("Runtime.addBinding", { name: NAME }, session).catch(ignore);
      devtools.send("Page.addScriptToEvaluateOnNewDocument", { source: SCRIPT }, session).catch(ignore);
    },

    /** Handles the question of a page or of a frame in it. Frames get the permissions of their page. */
    async hear(view: View, payload: string, context: number, session: string | undefined): Promise<void> {
      const [id, wanted] = readRequest(payload);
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

    /** Takes back the permissions when the view shows another site or is closed. */
    async endVisit(view: View): Promise<void> {
      const ended = granted.get(view);
      granted.delete(view);
      if (!ended) return;
      // Another view with the same site may still need them, for example for a call.
      const others = [...granted.values()].filter(({ origin }) => origin === ended.origin);
      const over = [...ended.permissions].filter((name) => !others.some(({ permissions }) => permissions.has(name)));
      await Promise.all(over.map((name) => set(name, "denied", ended.origin)));
    },
  };
}

/** Reads a question of a web page, which may contain anything. */
function readRequest(payload: string): [id: number, permissions: WebPermission[]] {
  const given: unknown = JSON.parse(payload);
  const [id, names] = Array.isArray(given) ? given : [];
  return [Number(id), Array.isArray(names) ? PERMISSIONS.filter((name) => names.includes(name)) : []];
}
