import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { FavoriteMessage, MsgKvsUpdate, PageMessage } from "../../../../bridge/pageMessage.ts";
import { ContentType, MessageFlag, MessageSource, RetryState } from "../../../../common/codes/message.ts";
import { Event } from "../../../lib/event.ts";
import { createFileLoad, type FileLoad } from "../../../lib/message/transferTasks.ts";
import { useMessage } from "../Message.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

const conversationId = "R:1" as ConversationId;
const conversation = { conversationId } as ConversationRecord;
const { main, history, sideHistoryFile, historyMsg, favorite, forward } = MessageSource;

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
const side = () => useMessage().sideHistoryMessagesMap[conversationId];
const idsOf = (list: { messageId: MessageId }[] = []) => list.map(({ messageId }) => messageId).join();
const setSide = (data: object) =>
  useMessage().SET_HISTORY_CONVERSATION_DATA({ conversation, isSideHistory: true, ...data });

beforeEach(() => {
  setActivePinia(createPinia());
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test("a list of files takes each file once, grows by new ones and loses those that are recalled or deleted", () => {
  const page = { messages: [file("1"), file("2")], fileMessages: [file("2"), file("1")], lastIndex: 2 };
  setSide(page);
  setSide(page);
  setSide({ event: "update", message: file("3") });
  expect([idsOf(side()?.fileMessages), side()?.lastIndex, side()?.lastIndexImg]).toEqual(["3,2,1", 3, 0]);

  setSide({ event: "didRevoked", message: file("2", { flag: MessageFlag.kIsRevoke }) });
  expect([idsOf(side()?.fileMessages), side()?.lastIndex]).toEqual(["3,1", 2]);
  expect(side()?.messages?.[1]?.flag).toBe(MessageFlag.kIsRevoke);

  useMessage().UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("1", "a")] });
  useMessage().handlePush({ eventName: "message/didDelete", eventData: { messageIds: ["1" as MessageId] } });
  expect([side()?.messages, side()?.fileMessages, useMessage().favoriteData.favoriteMessages].map(idsOf)).toEqual([
    "2,3",
    "3",
    "1",
  ]);

  setSide({ fileMessages: [], needClear: true });
  expect(side()?.fileMessages).toEqual([]);
});

test("favourites come in pages, and go from the list and from a search", () => {
  const store = useMessage();
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("1", "a")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("2", "b")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "search", messages: [favourite("1", "a")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "remove", collectionId: "a" });
  expect(Object.values(store.favoriteData).map(idsOf)).toEqual(["2", ""]);
});

test("each update of a mixed batch goes its own road", () => {
  const store = useMessage();
  const viewer = vi.fn();
  Event.$on("updateForwardMessageFile", viewer);
  setSide({ fileMessages: [file("1")], messages: [file("2")] });
  store.SET_HISTORY_CONVERSATION_DATA({ conversation, messages: [file("2")] });
  store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages: [favourite("3", "a")] });

  const label = "chat" as unknown as MessageSource;
  const batch = [update("4", forward), update("1", history), update("2", historyMsg), update("3", favorite)];
  store.beforeUpdateMsgKvs([...batch, update("5", main), update("6", label)]);
  const lists = [side()?.fileMessages, side()?.messages, store.historyMessagesMap[conversationId]?.messages];
  expect([...lists, store.favoriteData.favoriteMessages].map((list) => list?.[0]?.name)).toEqual([
    "新",
    undefined,
    "新",
    "新",
  ]);
  expect(viewer.mock.calls).toEqual([[[update("4", forward)]]]);
  expect(store.retryTaskMap).toEqual([]);
});

test("an update waits for its message, again and again, but not for ever and not to undo a newer one", () => {
  const store = useMessage();
  for (const id of ["1", "2"]) {
    store.beforeUpdateMsgKvs(update(id, sideHistoryFile));
    expect(store.retryState).toBe(RetryState.Idle);
    setSide({ fileMessages: [file(id)] });
    vi.runOnlyPendingTimers();
    expect(side()?.fileMessages?.at(-1)?.name).toBe("新");
  }

  store.beforeUpdateMsgKvs(update("3", sideHistoryFile, "旧"));
  setSide({ fileMessages: [file("3")] });
  store.beforeUpdateMsgKvs([update("3", sideHistoryFile), update("never", sideHistoryFile)]);
  vi.runAllTimers();
  expect([side()?.fileMessages?.at(-1)?.name, store.retryTaskMap]).toEqual(["新", []]);
});

test("another window's change reaches every message with that file", () => {
  setSide({ fileMessages: [file("1"), file("2"), file("3", { fileId: "other" })] });
  const eventData = { ...update("1", favorite), fileId: "f" };
  useMessage().handlePush({ eventName: "renderSync/updateMsgKvsBroadcast", eventData });
  expect(side()?.fileMessages?.map(({ name }) => name)).toEqual(["新", "新", undefined]);
});

test("lists join a running download and leave it without harm to the others", () => {
  const store = useMessage();
  const change = (operation: "add" | "removeScene" | "delete", task: FileLoad) => {
    store.UPDATE_FILE_MESSAGE_TO_QUEUE({ operation, task });
    const { persent, sources, messageTags = {} } = store.findInFileMsgRetreatmentQueue(task.message) ?? {};
    return [persent, sources, Object.keys(messageTags).length];
  };
  const [first, copy, beside] = [
    createFileLoad(file("1")),
    createFileLoad(file("2")),
    createFileLoad(file("1"), sideHistoryFile),
  ];
  expect(change("removeScene", first)).toEqual([undefined, undefined, 0]);
  change("add", { ...first, persent: 40 });
  change("add", copy);
  expect(change("add", beside)).toEqual([40, [main, sideHistoryFile], 3]);
  expect(change("removeScene", first)).toEqual([40, [main, sideHistoryFile], 2]);
  expect(change("removeScene", copy)).toEqual([40, [sideHistoryFile], 1]);
  expect(change("delete", beside)).toEqual([undefined, undefined, 0]);
});
