import { randomUUID } from "node:crypto";
import type { DevTools } from "../devtools.ts";
import { browserKeysOffBy } from "../pageGuard.ts";
import { atMost } from "./limits.ts";
import { leadOut, type View } from "./views.ts";

/** The name of the isolated world in which the script runs. Scripts of the page cannot access it. */
const WORLD = "guard";
const NAME = `guard-${randomUUID()}`;

/**
 * Turns off what the browser would do by itself in a page, and reports it to the host instead. This function is sent to
 * the browser as text.
 */
function guard(name: string) {
  const tellHost = Reflect.get(globalThis, name) as (text: string) => void;
  // Listens before the page does, and only to events of the person: pages can create such events themselves.
  addEventListener("contextmenu", ({ isTrusted }) => isTrusted && tellHost("menu"), { capture: true });
  // As in browsers, Escape is no use of a page: people press it to get rid of what the page has shown.
  const isUse = (event: Event) => event.isTrusted && !(event instanceof KeyboardEvent && event.key === "Escape");
  for (const name of ["pointerdown", "keydown"])
    addEventListener(name, (event) => isUse(event) && tellHost("used"), { capture: true });
  addEventListener("contextmenu", (event) => event.preventDefault());

  // The browser would open a dropped file or address in place of the page, unless the page or a field accepts it.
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
        // The listener is added again for each event, so that it runs after all listeners of the page.
        removeEventListener(name, refuse);
        addEventListener(name, refuse);
      },
      { capture: true },
    );
  addEventListener("beforeprint", () => tellHost("printing"));
  addEventListener("afterprint", () => tellHost("printed"));
  document.addEventListener("fullscreenchange", () => tellHost(document.fullscreenElement ? "full" : "usual"));

  // The browser's own event comes so late that the page may already have asked the host for something.
  if (window === window.top) navigation.addEventListener("currententrychange", () => tellHost("moved"));

  // Addresses with other schemes open in other programs. The browser would show an error page instead of the current
  // one.
  const ofPages = ["http:", "https:", "about:", "data:", "blob:", "javascript:"];
  navigation.addEventListener("navigate", (event) => {
    if (event.formData && window === window.top) tellHost("sends");
    const { url } = event.destination;
    if (ofPages.includes(new URL(url).protocol)) return;
    event.preventDefault();
    const from = window === window.top ? "page" : "frame";
    tellHost(`${from} ${navigator.userActivation.isActive ? "led" : "goes"} ${window.origin} ${url}`);
  });

  /**
   * Keeps a key or a turn of the wheel from the browser, unless the page uses it. The page hears it first, because many
   * pages leave alone what seems to be handled already. It may stop the event at any of its elements, so the decision is
   * made at the last one that hears it.
   */
  return function turnOff(event: KeyboardEvent | WheelEvent, key?: string) {
    const isPlain = event.isTrusted && !event.shiftKey;
    if (key === "u" && isPlain && document.queryCommandEnabled("underline")) return;
    function decide(heard: Event) {
      const isLast =
        event.cancelBubble || (heard.currentTarget === window && heard.eventPhase === Event.BUBBLING_PHASE);
      if (heard !== event || !isLast || event.defaultPrevented) return;
      event.preventDefault();
      if (isPlain && key === "p") tellHost("print");
      if (isPlain && key === "r") tellHost("reload");
    }
    const listening = new AbortController();
    for (const place of event.composedPath())
      for (const capture of [true, false])
        place.addEventListener(event.type, decide, { capture, passive: false, signal: listening.signal });
    setTimeout(() => listening.abort());
  };
}

const SCRIPT = `{
  const turnOff = (${guard})(${JSON.stringify(NAME)});
  ${browserKeysOffBy("turnOff")};
}`;

interface Listeners {
  filledScreen(view: View, isFull: boolean): void;
  /** Called when the page's address has changed without loading a new document. */
  moved(view: View): void;
  /** Called when the print dialog opens and closes. */
  printing(view: View, isOpen: boolean): void;
  /** Called for Ctrl+R, which a page may use itself. */
  reloadAsked(view: View): void;
}

export function guardPages(devtools: DevTools, { filledScreen, moved, printing, reloadAsked }: Listeners) {
  const ignore = () => {}; // the page has gone meanwhile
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
      if (text === "sends") view.sendsForm = true;
      if (text === "printing" || text === "printed") printing(view, text === "printing");
      if (["moved", "used", "sends", "printing", "printed"].includes(text) || !isAllowed()) return;
      const [, from, what, origin = "", url] = /^(page|frame) (led|goes) (\S*) (.*)$/s.exec(text) ?? [];
      if (text === "menu") view.isMenuWanted = true;
      else if (text === "reload") reloadAsked(view);
      // Answered only when the print dialog has closed.
      else if (text === "print")
        devtools.send("Runtime.evaluate", { expression: "print()" }, view.page?.session).catch(ignore);
      else if (url === undefined) filledScreen(view, text === "full");
      else leadOut(view, url, { isPage: from === "page", origin, isClicked: what === "led" });
    },
  };
}
