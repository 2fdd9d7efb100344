import { error } from "../log.ts";
import { pellix } from "../pellix.ts";
import { meetingCodeIn } from "./meetings.ts";
import { checkUrlHost, LINK_CLASS } from "./rules.ts";

/** As long as the second click of a double click may take. */
const QUICK_MS = 500;
let lastOpened = Number.NEGATIVE_INFINITY;

/** Makes the links in texts work. Every page needs it, from its start: without it an anchor would replace the page. */
export function registGlobalHandler(): void {
  // Before the handlers of the message or card that the link stands in.
  document.addEventListener("click", followLink, { capture: true });
  document.addEventListener("auxclick", followLink, { capture: true });
}

function followLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest(`[class="${LINK_CLASS}"][href]`);
  if (!link) return;
  event.preventDefault();
  const endsSelection = String(getSelection()) !== "";
  if (event.type !== "click" || endsSelection) return;
  // The message's card opens it.
  if (meetingCodeIn(link.getAttribute("href") ?? "")) return;
  event.stopPropagation();
  if (event.timeStamp - lastOpened < QUICK_MS) return;
  lastOpened = event.timeStamp;
  openUrl(checkUrlHost(link.getAttribute("href") ?? ""));
}

/** Opens an address in the system's browser, or in the program that is there for its scheme. */
export async function openUrl(url: string): Promise<void> {
  await pellix.openExternal(url).catch((cause) => error(`[openExternal] ${cause}`));
}
