import { ipcGetGlobalAttr, ipcInvoke, ipcOn, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import { type CacheLog, conversation_cache } from "../lib/conversationCache.ts";
import { logFault } from "../lib/log.ts";
import { withListsOfEntries, withListsOfIds } from "./listsOfIds.ts";
import { type RootState, replaceState, rootState, writeState } from "./rootState.ts";

/** What a window takes over from the main window. */
interface HandOver {
  id: string;
  state: string;
  conversations: CacheLog;
}

type PageMessage = { handOver: HandOver } | { wanted: string } | { isSessionOver: true };

const FOUND_WITHIN_MS = 1000;
/** A window without any state cannot show anything, so it waits longer for a busy main window. */
const FIRST_FOUND_WITHIN_MS = 10_000;
/** After another hand-over than the wanted one, a page that still has that may take so much longer to answer. */
const OTHERS_WITHIN_MS = 100;
/** Few enough to be written between two frames. */
const CONVERSATIONS_AT_A_TIME = 100;
/** A busy page may never become idle: after this time it writes all the same. */
const IDLE_WITHIN_MS = 500;

/**
 * The state goes from page to page by the browser. Through the host a megabyte takes a tenth of a second, and a busy
 * person has fifteen. The host only knows the id of the latest hand-over. Every page keeps the latest one, so that
 * windows can open while the main window hangs.
 */
const pages = new BroadcastChannel("hand-over");
let latest: HandOver | undefined;

export function serveHandOver(): void {
  pages.addEventListener("message", ({ data }: MessageEvent<PageMessage>) => {
    if ("handOver" in data) latest = data.handOver;
    else if ("isSessionOver" in data) latest = undefined;
    // The host may have asked for one that has been replaced meanwhile.
    else if ("wanted" in data && latest) pages.postMessage({ handOver: latest });
  });
  // Only the main window is asked. By now the host may have stopped waiting for the answer.
  ipcOn("update_vuex", (reply) => {
    const id = handOver();
    ipcInvoke(reply, id, id).catch(() => {});
  });
}

/** Makes this window's state the one that new windows begin with. */
export function saveState(): void {
  const id = handOver();
  ipcSetGlobalAttr("CHANNEL_DATA", JSON.stringify({ state: id, convCache: id }));
}

/** Writes the conversations while the page is idle. Otherwise the first new window would wait for all of them. */
export function saveStateAhead(): void {
  const step = () => (conversation_cache.shareAhead(CONVERSATIONS_AT_A_TIME) ? saveStateAhead() : saveState());
  requestIdleCallback(step, { timeout: IDLE_WITHIN_MS });
}

/** Tells windows that outlast the session to forget the person's data. Those in reserve get no pushes. */
export function tellSessionOver(): void {
  pages.postMessage({ isSessionOver: true });
}

export function onSessionOver(forget: () => void): void {
  pages.addEventListener("message", ({ data }: MessageEvent<PageMessage>) => {
    if ("isSessionOver" in data) forget();
  });
}

export async function takeOverState({ onlyConversations = false, isNeeded = false } = {}): Promise<void> {
  try {
    const record = await ipcGetGlobalAttr("CHANNEL_DATA");
    const found = record && (await find(JSON.parse(record).state, isNeeded));
    if (!found) return;
    // The lists are drawn from the full records, so these come first.
    await conversation_cache.takeOver(found.conversations);
    if (onlyConversations) return;
    const state: RootState = JSON.parse(found.state);
    if (state.User?.currUserInfo?.userId) replaceState(withListsOfEntries(state));
  } catch (cause) {
    // Expected when the main window's process ends before the browser has everything.
    logFault("The main window's state could not be taken over", cause);
  }
}

function handOver(): string {
  latest = {
    id: crypto.randomUUID(),
    state: writeState(withListsOfIds(rootState())),
    conversations: conversation_cache.share(),
  };
  pages.postMessage({ handOver: latest });
  return latest.id;
}

/** Finds a hand-over by its id. When no page has it any more, the latest one is used. */
function find(id: string, isNeeded: boolean): Promise<HandOver | undefined> {
  if (latest?.id === id) return Promise.resolve(latest);
  return new Promise((resolve) => {
    const hear = ({ data }: MessageEvent<PageMessage>) => {
      if (!("handOver" in data)) return;
      if (data.handOver.id === id) end();
      else setTimeout(end, OTHERS_WITHIN_MS);
    };
    const end = () => {
      pages.removeEventListener("message", hear);
      resolve(latest);
    };
    pages.addEventListener("message", hear);
    pages.postMessage({ wanted: id });
    setTimeout(end, isNeeded && !latest ? FIRST_FOUND_WITHIN_MS : FOUND_WITHIN_MS);
  });
}
