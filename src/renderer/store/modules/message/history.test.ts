/*
 * Checks how deletions, edits and file downloads reach the message lists beside the open
 * conversation. Changes enter through the store, as a direct call or as a push, and the lists are
 * then compared by message id or name. Favourites and shared history live in the store, while
 * `listIn` builds lists of views and registers them with `followRewrites`. Timers are faked,
 * because an update can wait for a message that has not arrived yet.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { FavoriteMessage, MsgKvsUpdate, PageFile, PageMessage } from "../../../../bridge/pageMessage.ts";
import { ContentType, MessageSource } from "../../../../common/codes/message.ts";
import { Event } from "../../../lib/event.ts";
import { createFileLoad, type FileLoad } from "../../../lib/message/transferTasks.ts";
import { useMessage } from "../Message.ts";
import { followRewrites } from "./historyLists.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

const conversationId = "R:1" as ConversationId;
const { main, history, sideHistoryFile, historyMsg, favorite, forward } = MessageSource;

/**
 * Messages share the file id `f` unless `more` says otherwise, so a change that goes by file can
 * hit several of them.
 */
const file = (id: string, more = {}) =>
  ({
    conversationId,
    messageId: id,
    uniqid: `R:1:${id}`,
    contentType: ContentType.FILE,
    fileId: "f",
    ...more,
  }) as PageMessage;
const favourite = (id: string, collectionId: string) => file(id, { collectionId }) as unknown as FavoriteMessage;
const update = (id: string, source: MessageSource, name = "新"): MsgKvsUpdate => ({
  uniqid: `R:1:${id}`,
  conversationId,
  source,
  kvs: { name },
});
const idsOf = (list: { messageId: MessageId }[] = []) => list.map(({ messageId }) => messageId).join();

/** A list of messages for a view, removed at the end of the test. */
function listIn(view: MessageSource, ...entries: PageMessage[]) {
  // The array sits in an object, so a test can replace it while the registered list keeps seeing
  // the current one.
  const list = { entries: entries as PageFile[] };
  const leave = followRewrites({
    source: view,
    rewrite(rewrite) {
      const next = list.entries.map(rewrite);
      // Compared by identity: an unchanged entry comes back as the same object, while a removed
      // one comes back undefined and so counts as a change.
      if (next.every((entry, at) => entry === list.entries[at])) return false;
      list.entries = next.filter((entry) => entry !== undefined);
      return true;
    },
  });
  // Registered lists are kept in a set of the module and outlive the store; without this they
  // would take part in later tests.
  onTestFinished(leave);
  return list;
}

beforeEach(() => {
  setActivePinia(createPinia());
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test("a deleted message disappears from all lists except for the favourites", () => {
  const store = useMessage();
  const side = listIn(sideHistoryFile, file("1"), file("2"));
  store.SET_SHARE_HISTORY_MESSAGES({ conversationMessages: [file("1"), file("3")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("1", "a")] });
  store.handlePush({ eventName: "message/didDelete", eventData: { messageIds: ["1" as MessageId] } });
  expect([side.entries, store.shareHistoryMessages, store.favoriteData.favoriteMessages].map(idsOf)).toEqual([
    "2",
    "3",
    "1",
  ]);
});

test("favourites are loaded page by page, and a removed one disappears from list and search", () => {
  const store = useMessage();
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("1", "a")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("2", "b")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "search", messages: [favourite("1", "a")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "remove", collectionId: "a" });
  // The two pages give 1,2 and the search gives 1. Removing `a` takes message 1 out of both, which
  // leaves 2 and an empty list.
  expect(Object.values(store.favoriteData).map(idsOf)).toEqual(["2", ""]);
});

test("each of several updates reaches the list that it is meant for", () => {
  const store = useMessage();
  const viewer = vi.fn();
  Event.$on("updateForwardMessageFile", viewer);
  const files = listIn(sideHistoryFile, file("1"), file("2"));
  const past = listIn(historyMsg, file("2"));
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("3", "a")] });

  const label = "chat" as unknown as MessageSource;
  // `history` reaches lists of views whatever their source, so update 1 finds the file list.
  // `historyMsg` is narrower: update 2 renames the message in `past`, while the file list keeps
  // its own message 2 unchanged.
  const batch = [update("4", forward), update("1", history), update("2", historyMsg), update("3", favorite)];
  store.beforeUpdateMsgKvs([...batch, update("5", main), update("6", label)]);
  const lists = [files.entries, past.entries, store.favoriteData.favoriteMessages];
  expect(lists.map((list) => list.map(({ name }) => name))).toEqual([["新", undefined], ["新"], ["新"]]);
  expect(viewer.mock.calls).toEqual([[[update("4", forward)]]]);
  expect(store.retryTaskMap).toEqual([]);
});

test("an update waits for its message for a limited time, and never replaces a newer one", () => {
  const store = useMessage();
  const files = listIn(sideHistoryFile);
  const come = (id: string) => {
    files.entries = [...files.entries, file(id)];
  };
  // The update comes first and its message second; the pending timer then applies the name. The
  // second round shows that this works again after an earlier wait is over.
  for (const id of ["1", "2"]) {
    store.beforeUpdateMsgKvs(update(id, sideHistoryFile));
    come(id);
    vi.runOnlyPendingTimers();
    expect(files.entries.at(-1)?.name).toBe("新");
  }

  store.beforeUpdateMsgKvs(update("3", sideHistoryFile, "旧"));
  come("3");
  // The newer name meets a message that has arrived while the older one is still waiting, and the
  // older must not overwrite it when the timers run. The update for `never` is given up, so the
  // queue ends empty.
  store.beforeUpdateMsgKvs([update("3", sideHistoryFile), update("never", sideHistoryFile)]);
  vi.runAllTimers();
  expect([files.entries.at(-1)?.name, store.retryTaskMap]).toEqual(["新", []]);
});

test("a change in another window reaches every message with that file", () => {
  const files = listIn(sideHistoryFile, file("1"), file("2"), file("3", { fileId: "other" }));
  // The update names message 1 and the favourites, yet message 2 in a view's list changes too,
  // because it has the same `fileId`. Message 3 has another file and keeps its name.
  const eventData = { ...update("1", favorite), fileId: "f" };
  useMessage().handlePush({ eventName: "renderSync/updateMsgKvsBroadcast", eventData });
  expect(files.entries.map(({ name }) => name)).toEqual(["新", "新", undefined]);
});

test("lists can join a running download and leave it without stopping it for others", () => {
  const store = useMessage();
  const change = (operation: "add" | "removeScene" | "delete", task: FileLoad) => {
    store.UPDATE_FILE_MESSAGE_TO_QUEUE({ operation, task });
    const { persent, sources, messageTags = {} } = store.findInFileMsgRetreatmentQueue(task.message) ?? {};
    return [persent, sources, Object.keys(messageTags).length];
  };
  // One file in three places: `copy` is another message with the same file id, `beside` is the
  // first message in another list.
  const [first, copy, beside] = [
    createFileLoad(file("1")),
    createFileLoad(file("2")),
    createFileLoad(file("1"), sideHistoryFile),
  ];
  expect(change("removeScene", first)).toEqual([undefined, undefined, 0]);
  change("add", { ...first, persent: 40 });
  change("add", copy);
  // Joining does not reset the 40. Three places give two sources, since `first` and `copy` both
  // count as `main`; that source therefore stays until `copy` has left too.
  expect(change("add", beside)).toEqual([40, [main, sideHistoryFile], 3]);
  expect(change("removeScene", first)).toEqual([40, [main, sideHistoryFile], 2]);
  expect(change("removeScene", copy)).toEqual([40, [sideHistoryFile], 1]);
  expect(change("delete", beside)).toEqual([undefined, undefined, 0]);
});
