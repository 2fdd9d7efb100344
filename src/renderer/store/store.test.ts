/*
 * Checks how windows pass the state of their stores and the conversation cache to each other, at
 * the start, on request and across reloads. Several pages live in one process: `openPage` resets
 * the modules and replaces the browser's globals, so that each page imports a store of its own.
 * What the pages share is `handedOver` for the host's memory, `session` for the session storage,
 * and the channel that joins them. Tests change one page, let it publish its state, and look at
 * what another one then contains.
 */
import { defineStore } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ref } from "vue";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId } from "../../bridge/ids.ts";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";

const useUser = defineStore("User", () => ({ currUserInfo: ref<{ userId: string }>(), corpName: ref<string>() }));
const useMessage = defineStore("Message", () => ({ conversations: ref<{ conversationId: string }[]>([]) }));
const group = { conversationId: "R:1" as ConversationId, name: "group", unreadCount: 3 } as ConversationRecord;

/** Replaces the class of Node, which cannot transfer files. */
class PagesChannel extends EventTarget {
  /**
   * Each channel joins on construction and nothing removes a single one, so a page that has left
   * still gets messages until the next test clears the set.
   */
  static all = new Set<PagesChannel>();
  static lateMs = 0;
  constructor() {
    super();
    PagesChannel.all.add(this);
  }
  /**
   * Like the browser's channel, this skips the sender and delivers after the caller has gone on.
   * All receivers get the same object, not a clone.
   */
  postMessage(data: unknown) {
    for (const page of PagesChannel.all) {
      const deliver = () => page.dispatchEvent(new MessageEvent("message", { data }));
      if (page === this) continue;
      // Read at sending, so a change of `lateMs` only affects messages posted afterwards.
      if (PagesChannel.lateMs) setTimeout(deliver, PagesChannel.lateMs);
      else queueMicrotask(deliver);
    }
  }
}

/**
 * Stands for what the host remembers between windows. Tests also set it by hand to let the host
 * name an old or unknown state.
 */
let handedOver: unknown;
let session: Map<string, string>;

beforeEach(() => {
  handedOver = undefined;
  session = new Map();
  // Otherwise pages of the previous test would still answer and receive.
  PagesChannel.all.clear();
  PagesChannel.lateMs = 0;
  vi.stubGlobal("BroadcastChannel", PagesChannel);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/** A page with its own modules, listeners and store. */
async function openPage(hash = "#/dialog") {
  // Reset and stubs come before the imports below, so that code which runs on import already meets
  // this page's globals.
  vi.resetModules();
  const events = new EventTarget();
  // A separate target for each page lets `leave` reach this page's listeners alone. The global
  // belongs to the page opened last, so listeners that an earlier page adds later end up there
  // too.
  vi.stubGlobal("addEventListener", events.addEventListener.bind(events));
  vi.stubGlobal("location", { hash });
  // All pages of a test share `session`, which is how a page opened after `leave` can play the
  // reloaded one.
  vi.stubGlobal("sessionStorage", {
    getItem: (key: string) => session.get(key) ?? null,
    setItem: (key: string, text: string) => session.set(key, text),
    removeItem: (key: string) => session.delete(key),
  });
  const host = openMemoryChannel({
    request: (name, [first, second]) => {
      if (name === "get_global_attribute") return handedOver;
      if (name === "set_global_attribute") handedOver = second;
      // The reply's name begins with this and ends with a suffix, as in "update_vuex_success11".
      // State and cache are stored together as one text.
      if (name.startsWith("update_vuex_success")) handedOver = JSON.stringify({ state: first, convCache: second });
    },
  });
  const { installPageHelpers } = await import("../../bridge/pageHelpers.ts");
  installPageHelpers(host);
  const { conversation_cache } = await import("../lib/conversationCache.ts");
  const store = await import("./index.ts");
  await store.openStore();
  return {
    ...store,
    conversation_cache,
    user: useUser(store.pinia),
    message: useMessage(store.pinia),
    /** Asks for the state as the host does before it opens a window. */
    async askForState() {
      // Emptied first, so that the wait below cannot be satisfied by an earlier answer.
      handedOver = undefined;
      host.deliver("update_vuex", "update_vuex_success11");
      await vi.waitFor(() => expect(handedOver).toBeDefined());
    },
    leave() {
      // Only tells the listeners that the page goes. Its store remains usable by the test.
      for (const name of ["beforeunload", "pagehide"]) events.dispatchEvent(new Event(name));
    },
  };
}

async function openSignedInMainPage() {
  const main = await openPage("#/home/message");
  main.user.currUserInfo = { userId: "1" };
  // The list has only the id. The unread count of 3 is in the cached record alone, so a child that
  // shows it in its list has joined the two.
  main.message.conversations = [{ conversationId: "R:1" }];
  main.conversation_cache.setConv(group);
  return main;
}

test("the first window has no state to take over, and begins with an empty one", async () => {
  const { user, conversation_cache } = await openPage();
  expect([user.currUserInfo, conversation_cache.getAllConversations()]).toEqual([undefined, []]);
});

test("a window begins with the main window's state, and gets it again when told", async () => {
  const main = await openSignedInMainPage();
  await main.askForState();
  const child = await openPage();
  expect(child.user.currUserInfo).toEqual({ userId: "1" });
  expect(child.message.conversations).toMatchObject([{ conversationId: "R:1", unreadCount: 3 }]);
  expect(child.conversation_cache.getConv(group.conversationId)).toEqual(group);

  // Taking over replaces the state instead of merging it: the main window has no `corpName`, so
  // the child's own one must vanish.
  child.user.corpName = "set over there only";
  main.user.currUserInfo = { userId: "2" };
  await main.askForState();
  await child.loadState();
  expect(child.user.$state).toEqual({ currUserInfo: { userId: "2" }, corpName: undefined });
});

test("the state of a main window without a signed-in person is not used, but its empty cache is", async () => {
  const main = await openSignedInMainPage();
  main.saveState();
  const child = await openPage();
  // Person and cache are emptied together, yet the child is expected to keep person 1 and lose the
  // conversations, so the two are judged separately.
  main.user.currUserInfo = undefined;
  main.conversation_cache.reset();
  main.saveState();
  await child.loadState();

  expect(child.user.currUserInfo).toEqual({ userId: "1" });
  expect(child.conversation_cache.getAllConversations()).toEqual([]);
});

test("a window does not wait endlessly for a state that no page has any more", async () => {
  const main = await openSignedInMainPage();
  main.saveState();
  const child = await openPage();
  handedOver = JSON.stringify({ state: "lost", convCache: "lost" });
  // Only `setTimeout` is faked. The timers may run only after `loadState` has set one, hence the
  // wait for the count before.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const loaded = child.loadState();
  await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0));
  vi.runAllTimers();
  await loaded;

  expect(child.user.currUserInfo).toEqual({ userId: "1" });
});

test("no window begins with the state of a session that has ended, although another one outlasts it", async () => {
  await (await openSignedInMainPage()).askForState();
  expect((await openPage()).user.currUserInfo).toEqual({ userId: "1" });
  // A bare channel without a page announces the end. `handedOver` keeps the earlier answer, and
  // the main page and its child are still there, but the next page must begin empty.
  new PagesChannel().postMessage({ isSessionOver: true });
  expect((await openPage()).user.currUserInfo).toBeUndefined();
});

test("a window begins with the latest state, although the host names the former one", async () => {
  const main = await openSignedInMainPage();
  await main.askForState();
  const before = handedOver;
  main.saveState();
  // Puts back the former answer, whatever `saveState` has told the host.
  handedOver = before;
  expect((await openPage()).user.currUserInfo).toEqual({ userId: "1" });
});

test("a window without a known state waits for that of a busy main window", async () => {
  // Opened before the main page, so there is nothing that it could take over yet.
  const child = await openPage();
  const main = await openSignedInMainPage();
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Set after the fake timers and before saving, so that the message waits on the fake clock and
  // arrives at exactly 3000 ms.
  PagesChannel.lateMs = 3000;
  main.saveState();
  const loaded = child.loadState();
  await vi.advanceTimersByTimeAsync(3000);
  await loaded;
  expect(child.user.currUserInfo).toEqual({ userId: "1" });
});

test("changes while a window takes over a state are not undone by it", async () => {
  const main = await openSignedInMainPage();
  main.saveState();
  const child = await openPage();
  const loaded = child.loadState();
  // Registered while loading is under way. If the callback ran before the state was replaced, R:2
  // would be lost.
  child.onceLoaded(() => child.message.conversations.push({ conversationId: "R:2" }));
  await loaded;
  expect(child.message.conversations).toMatchObject([{ conversationId: "R:1" }, { conversationId: "R:2" }]);
});

test("a reloaded window continues with its own state and the main window's newer list", async () => {
  const main = await openSignedInMainPage();
  main.saveState();
  const child = await openPage();
  child.user.corpName = "its own";
  child.leave();
  // Changed while the child is away: the reloaded child must combine its own `corpName` with this
  // list, not with R:1 from before.
  main.message.conversations = [{ conversationId: "R:2" }];
  main.conversation_cache.setConv({ ...group, conversationId: "R:2" as ConversationId });
  main.saveState();

  const reloaded = await openPage();
  expect(reloaded.user.corpName).toBe("its own");
  expect(reloaded.message.conversations).toMatchObject([{ conversationId: "R:2" }]);
  // The kept state serves one reload and is then removed.
  expect(session.size).toBe(0);
});

test("other windows keep the conversations while the main window reloads", async () => {
  await openPage();
  const main = await openSignedInMainPage();
  main.leave();

  const { conversation_cache, message } = await openPage("#/home/message");
  expect(conversation_cache.getConv(group.conversationId)).toEqual(group);
  expect(message.conversations).toMatchObject([{ conversationId: "R:1" }]);
});

test("a hidden window in reserve has no data of a person who has signed out", async () => {
  const main = await openSignedInMainPage();
  await main.askForState();
  // Unlike the dialog above, which keeps its person, a page with this hash must follow the main
  // window into the signed-out state.
  const reserve = await openPage("#/new");
  main.user.currUserInfo = undefined;
  main.conversation_cache.reset();
  await main.askForState();
  await reserve.loadState();
  expect([reserve.user.currUserInfo, reserve.conversation_cache.getAllConversations()]).toEqual([undefined, []]);
});

test("a page starts although its state from before the reload cannot be read", async () => {
  await (await openSignedInMainPage()).askForState();
  // Not valid JSON. The page must fall back to the main window's state and still remove the broken
  // text.
  session.set("storeState", "{");
  expect((await openPage("#/new")).user.currUserInfo).toEqual({ userId: "1" });
  expect(session.size).toBe(0);
});
