import { randomUUID } from "node:crypto";
import type { DevTools } from "../devtools.ts";
import { WITHOUT_BROWSER_KEYS } from "../pageGuard.ts";
import { atMost } from "./limits.ts";
import { tell, type View } from "./views.ts";

/** A world of scripts beside the page's own, which cannot see it. */
const WORLD = "guard";
const NAME = `guard-${randomUUID()}`;

/** What the browser would do by itself in a page is done by us, or not at all. Used as text. */
function guard(name: string) {
  const tellHost = Reflect.get(globalThis, name) as (text: string) => void;
  // After the page's own listeners: it may have a menu of its own, and take what is dropped.
  addEventListener("contextmenu", (event) => event.preventDefault());
  addEventListener("drop", (event) => event.preventDefault());
  addEventListener("dragover", (event) => {
    if (event.defaultPrevented || !event.dataTransfer) return;
    event.dataTransfer.dropEffect = "none";
    event.preventDefault();
  });
  document.addEventListener("fullscreenchange", () => tellHost(document.fullscreenElement ? "full" : "usual"));

  // Any other scheme belongs to another program. The browser would put a page about that in this one's place.
  const ofPages = ["http:", "https:", "about:", "data:", "blob:", "javascript:"];
  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (ofPages.includes(new URL(url).protocol)) return;
    event.preventDefault();
    tellHost(`go ${url}`);
  });
}

const SCRIPT = `${WITHOUT_BROWSER_KEYS}; (${guard})(${JSON.stringify(NAME)})`;

export function guardPages(devtools: DevTools, filledScreen: (view: View, isFull: boolean) => void) {
  const ignore = () => {}; // it has gone meanwhile
  const isAllowed = atMost(20, 1000);
  return {
    binding: NAME,
    equip(session: string): void {
      devtools.send("Runtime.addBinding", { name: NAME, executionContextName: WORLD }, session).catch(ignore);
      const script = { source: SCRIPT, worldName: WORLD };
      devtools.send("Page.addScriptToEvaluateOnNewDocument", script, session).catch(ignore);
    },
    hear(view: View, text: string): void {
      if (!isAllowed()) return;
      if (text.startsWith("go ")) tell(view, "willNavigate", text.slice(3));
      else filledScreen(view, text === "full");
    },
  };
}
