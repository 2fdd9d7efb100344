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
/** A window that knows no state at all would belong to nobody. It rather waits for a busy main window. */
const FIRST_FOUND_WITHIN_MS = 10_000;
/** Few enough to be written between two frames. */
const CONVERSATIONS_AT_A_TIME = 100;
/** A busy machine may never be idle. */
const IDLE_WITHIN_MS = 500;

/**
 * The host knows only which hand-over is the latest: on its road a megabyte takes a tenth of a second, and a busy
 * person's conversations are fifteen. The browser passes them from page to page at once. Every page keeps the latest,
 * so that windows can open while the main window hangs.
 */
const pages = new BroadcastChannel("hand-over");
let latest: HandOver | undefined;

export function serveHandOver(): void {
  pages.addEventListener("message", ({ data }: MessageEvent<PageMessage>) => {
    if ("handOver" in data) latest = data.handOver;
    else if ("wanted" in data && data.wanted === latest?.id) pages.postMessage({ handOver: latest });
  });
  // Only the main window is asked. The host may have stopped waiting.
  ipcOn("update_vuex", (reply) => {
    const id = handOver();
    ipcInvoke(reply, id, id).catch(() => {});
  });
}

/** Makes this window's state the one that others begin with. */
export function saveState(): void {
  const id = handOver();
  ipcSetGlobalAttr("CHANNEL_DATA", JSON.stringify({ state: id, convCache: id }));
}

/** While nothing else is to do. Else the first window would wait for all of it, and get nothing if this page hangs. */
export function saveStateAhead(): void {
  const step = () => (conversation_cache.shareAhead(CONVERSATIONS_AT_A_TIME) ? saveStateAhead() : saveState());
  requestIdleCallback(step, { timeout: IDLE_WITHIN_MS });
}

/** Windows that wait out of sight hear no pushes. They hold what they have begun with, and the latest hand-over. */
export function tellSessionOver(): void {
  saveState();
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
    // Lists are drawn from the full records: these come first.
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

/** When nobody has it any more, the latest that this page knows has to do. */
function find(id: string, isNeeded: boolean): Promise<HandOver | undefined> {
  if (latest?.id === id) return Promise.resolve(latest);
  return new Promise((resolve) => {
    const hear = ({ data }: MessageEvent<PageMessage>) => {
      if ("handOver" in data && data.handOver.id === id) end();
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
