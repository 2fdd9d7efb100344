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
  // Before the page hears of it, and only what a person has done: pages can make such events themselves.
  addEventListener("contextmenu", ({ isTrusted }) => isTrusted && tellHost("menu"), { capture: true });
  for (const name of ["pointerdown", "keydown"])
    addEventListener(name, ({ isTrusted }) => isTrusted && tellHost("used"), { capture: true });
  addEventListener("contextmenu", (event) => event.preventDefault());

  // What neither the page nor a field takes, the browser would open in the page's place.
  function refuse(event: DragEvent) {
    if (event.defaultPrevented || !event.dataTransfer || isForField(event, event.dataTransfer)) return;
    event.dataTransfer.dropEffect = "none";
    event.preventDefault();
  }
  function isForField(event: DragEvent, { types }: DataTransfer): boolean {
    const [target] = event.composedPath();
    if (!(target instanceof HTMLElement)) return false;
    if (types.includes("Files")) return target.matches("input[type=file]");
    return target.isContentEditable || target.matches("input, textarea");
  }
  for (const name of ["dragenter", "dragover", "drop"] as const)
    addEventListener(
      name,
      () => {
        // Listening anew each time, it comes after all that the page has put there by now.
        removeEventListener(name, refuse);
        addEventListener(name, refuse);
      },
      { capture: true },
    );
  document.addEventListener("fullscreenchange", () => tellHost(document.fullscreenElement ? "full" : "usual"));

  // The browser itself tells of it later than the page may have asked for something again.
  if (window === window.top) navigation.addEventListener("currententrychange", () => tellHost("moved"));

  // Any other scheme belongs to another program. The browser would put a page about that in this one's place.
  const ofPages = ["http:", "https:", "about:", "data:", "blob:", "javascript:"];
  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (ofPages.includes(new URL(url).protocol)) return;
    event.preventDefault();
    const isPage = window === window.top;
    tellHost(`${isPage ? "page" : "frame"} ${navigator.userActivation.isActive ? "led" : "goes"} ${url}`);
  });
}

const SCRIPT = `${WITHOUT_BROWSER_KEYS}; (${guard})(${JSON.stringify(NAME)})`;

interface Listeners {
  filledScreen(view: View, isFull: boolean): void;
  /** Its page has gone elsewhere within its document. */
  moved(view: View): void;
}

export function guardPages(devtools: DevTools, { filledScreen, moved }: Listeners) {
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
      if (text === "moved") moved(view);
      if (text === "used") view.uses += 1;
      if (text === "moved" || text === "used" || !isAllowed()) return;
      const [, from, what, url] = /^(page|frame) (led|goes) (.*)$/s.exec(text) ?? [];
      if (text === "menu") view.isMenuWanted = true;
      else if (url === undefined) filledScreen(view, text === "full");
      else if (what === "led" || !view.hasLeft || view.options.session === "signIn") {
        // By itself it may do so once: each time somebody is asked. An identity provider's page leads back to us.
        view.hasLeft = true;
        tell(view, "willNavigate", url, from === "page");
      }
    },
  };
}
