import { pageHash } from "../../common/windowConfig.ts";
import { error } from "../lib/log.ts";
import { saveState, serveHandOver, takeOverState } from "./handOver.ts";
import { pinia, type RootState, replaceState, rootState, writeState } from "./rootState.ts";

export { pinia, saveState };

const STATE_BEFORE_RELOAD = "storeState";

let loads = 0;
const postponed: (() => void)[] = [];

/** Once, before the first component is drawn. A window begins like the main window, a reloaded one goes on. */
export async function openStore(): Promise<void> {
  serveHandOver();
  addEventListener("beforeunload", keepConversationsForReload);
  addEventListener("pagehide", keepStateForReload);
  const kept = sessionStorage.getItem(STATE_BEFORE_RELOAD);
  sessionStorage.removeItem(STATE_BEFORE_RELOAD);
  // A window in reserve may be opened when somebody else, or nobody, is signed in: it only reads ahead.
  const isInReserve = !kept && location.hash === pageHash.pooled;
  await load(async () => {
    await takeOverState({ onlyConversations: isInReserve });
    if (kept) restoreState(kept);
  });
}

/** Takes over the state saved last. Without one, and when nobody is signed in there, the window keeps its own. */
export function loadState(): Promise<void> {
  return load(() => takeOverState({ isNeeded: true }));
}

/** For news: they are newer than a state that is on its way, which would undo them. */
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

/** They are more than a session's storage holds: other windows keep them. Later than now they would not get them. */
function keepConversationsForReload(): void {
  if (location.hash.includes("/home")) saveState();
}

function keepStateForReload(): void {
  sessionStorage.setItem(STATE_BEFORE_RELOAD, writeState());
}

/** A page that cannot go on where it was still has to start. */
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
