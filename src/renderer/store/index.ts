import { loadState, saveState, serveHandOver } from "./handOver.ts";
import { pinia, type RootState, replaceState, rootState, writeState } from "./rootState.ts";

export { loadState, pinia, saveState };

const STATE_BEFORE_RELOAD = "storeState";

/** Once, before the first component is drawn. A window begins like the main window, a reloaded one goes on. */
export async function openStore(): Promise<void> {
  serveHandOver();
  addEventListener("beforeunload", keepConversationsForReload);
  addEventListener("pagehide", keepStateForReload);
  await loadState();
  restoreState();
}

/** They are more than a session's storage holds: other windows keep them. Later than now they would not get them. */
function keepConversationsForReload(): void {
  if (location.hash.includes("/home")) saveState();
}

function keepStateForReload(): void {
  sessionStorage.setItem(STATE_BEFORE_RELOAD, writeState());
}

function restoreState(): void {
  const text = sessionStorage.getItem(STATE_BEFORE_RELOAD);
  sessionStorage.removeItem(STATE_BEFORE_RELOAD);
  if (!text) return;
  const kept: RootState = JSON.parse(text);
  const newerList = rootState().Message?.conversations;
  if (kept.Message && newerList?.length) kept.Message.conversations = newerList;
  replaceState(kept);
}
