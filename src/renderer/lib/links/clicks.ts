import { request } from "../../../bridge/ipcBridge.ts";
import { isValidHttpUrl } from "../../../common/urlHelper.ts";
import { toast } from "../appHelper.ts";
import { checkOutLinkOauth, openBrowser } from "../browserWindows.ts";
import { error } from "../log.ts";
import { pellix } from "../pellix.ts";
import { t } from "../translator.ts";
import { checkOAuth, replaceAdminIpOrDomain } from "./addresses.ts";
import { destinationOf } from "./destination.ts";
import { checkUrlHost, LINK_CLASS } from "./rules.ts";

/** The second click of a double click comes within this time. */
const QUICK_MS = 500;
let lastOpened = Number.NEGATIVE_INFINITY;

/** Opens clicked links of texts. Every page needs it from the start: otherwise the browser would replace the page. */
export function registGlobalHandler(): void {
  // Runs before the handlers of the message or card around the link.
  document.addEventListener("click", followLink, { capture: true });
  document.addEventListener("auxclick", followLink, { capture: true });
  // Runs after them, for links that they have not handled.
  document.addEventListener("click", followLink);
}

function followLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest(`[class="${LINK_CLASS}"][href]`);
  if (!(link instanceof HTMLElement)) return;
  event.preventDefault();
  const endsSelection = String(getSelection()) !== "";
  if (event.type !== "click" || endsSelection) return;

  const url = checkUrlHost(link.getAttribute("href") ?? "");
  const destination = destinationOf(url, link.dataset.convtype, Number(link.dataset.sendtype ?? 0));
  if (destination === "meeting" && event.eventPhase === event.CAPTURING_PHASE) return;
  event.stopPropagation();
  if (event.timeStamp - lastOpened < QUICK_MS) return;
  lastOpened = event.timeStamp;
  const open = { drive: openDriveLink, client: openInClient, meeting: checkOutLinkOauth, outside: checkOutLinkOauth };
  open[destination](url).catch(tellFailure);
}

/** The path alone does not show whose server it is: the drive accepts only addresses of the organisation's. */
export async function openDriveLink(url: string): Promise<void> {
  const { code } = await request("cabora/openCaboraLink", { url });
  if (code !== 0) await checkOutLinkOauth(url);
}

/** Opens a document that the drive has accepted. The mark makes the browser window sign in to the document service. */
export async function openDocument(url: string): Promise<void> {
  const address = new URL(await replaceAdminIpOrDomain(url));
  address.searchParams.set("fromCabora", "true");
  await openBrowser({ url: address.href }).catch(tellFailure);
}

async function openInClient(url: string): Promise<void> {
  await openBrowser({ url, checkBrowserRoute: true });
}

/** Opens a page inside the client, signed in to where it needs that. */
export async function openSignedIn(url: string): Promise<void> {
  if (!isValidHttpUrl(url)) return openUrl(url);
  // Without an answer the page opens as it is, and asks for the sign-in itself.
  const address = await checkOAuth(url).catch(() => url);
  await openBrowser({ url: await replaceAdminIpOrDomain(address) }).catch(tellFailure);
}

/** Opens an address in the system's browser, or in the program that is there for its scheme. */
export async function openUrl(url: string): Promise<void> {
  await pellix.openExternal(url).catch(tellFailure);
}

export function tellFailure(failure: Error): void {
  // the message is not logged, because it holds the whole address with its secrets
  error(`[openExternal] ${failure.cause ?? failure.name}`);
  toast(t("无法打开此链接"));
}
