import { ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import { error } from "../lib/log.ts";
import { isPooled } from "../lib/windowAddress.ts";
import { saveState, serveHandOver, takeOverState } from "./handOver.ts";
import { pinia, type RootState, replaceState, rootState, writeState } from "./rootState.ts";

export { pinia, saveState };

const STATE_BEFORE_RELOAD = "storeState";

let loads = 0;
const postponed: (() => void)[] = [];

/**
 * Runs once, before the first component is drawn. A new window takes over the main window's state, a reloaded one its
 * own.
 */
export async function openStore(): Promise<void> {
  serveHandOver();
  addEventListener("beforeunload", keepConversationsForReload);
  addEventListener("pagehide", keepStateForReload);
  const kept = sessionStorage.getItem(STATE_BEFORE_RELOAD);
  sessionStorage.removeItem(STATE_BEFORE_RELOAD);
  // A window in reserve may be opened later for another person, or for nobody: it only loads the records ahead.
  const isInReserve = !kept && isPooled();
  await load(async () => {
    await takeOverState({ onlyConversations: isInReserve });
    if (kept) restoreState(kept);
  });
}

/**
 * Takes over the state that was saved last. Without one, or when nobody is signed in there, the window keeps its own.
 */
export function loadState(): Promise<void> {
  return load(() => takeOverState({ isNeeded: true }));
}

/** Runs `act` after a state that is being loaded is there. Otherwise that older state would undo the news. */
export function onceLoaded(act: () => void): void {
  if (loads > 0) postponed.push(act);
  else act();
}

async function load(state: () => Promise<void>): Promise<void> {
  loads += 1;
  try {
    await state();
  } finally {
    loads -= 1;
    if (loads === 0) for (const act of postponed.splice(0)) act();
  }
}

/**
 * Conversations are too large for session storage, so other windows keep them. They have to be sent now, before the
 * page goes.
 */
function keepConversationsForReload(): void {
  if (location.hash.includes("/home")) saveState();
}

function keepStateForReload(): void {
  sessionStorage.setItem(STATE_BEFORE_RELOAD, writeState());
}

/** The page begins again without a state, as at a start. */
export function forgetStateAtReload(): void {
  removeEventListener("pagehide", keepStateForReload);
  ipcSetGlobalAttr("CHANNEL_DATA", undefined);
}

/** A page whose stored state cannot be read starts without it. */
function restoreState(text: string): void {
  try {
    const kept: RootState = JSON.parse(text);
    const newerList = rootState().Message?.conversations;
    if (kept.Message && newerList?.length) kept.Message.conversations = newerList;
    replaceState(kept);
  } catch (cause) {
    error(`[Appvue][state] error ${cause}`);
  }
}
