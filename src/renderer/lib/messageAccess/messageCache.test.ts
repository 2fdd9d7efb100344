/*
 * Checks the store of full message records and the small list entries made from it, together with
 * the functions that give records their keys and reshape favourites. The store is shared by the
 * whole module, so it is emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PageMessage, TemplateMessage } from "../../../bridge/pageMessage.ts";
import { createTemplateMessage, disposFavoriteMessages, getMsgUniqid } from "../message/records.ts";
import { message_cache as cache, pushNewMessageToState, updateMessageKvs } from "./messageCache.ts";

/**
 * All messages lie in one conversation, so the record of message "1" has the key "R:1:1".
 */
const message = (messageId: string, fields = {}) => ({ messageId, conversationId: "R:1", ...fields }) as PageMessage;

beforeEach(() => {
  cache.reset();
  // The store logs an error when it refuses a record, which one test provokes on purpose.
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test("files of one message have separate keys", () => {
  // The index 0 must count although it is falsy: it is appended to "R:1:12" and gives "R:1:120".
  expect([message("12"), message("12", { fileIndex: 0 })].map(getMsgUniqid)).toEqual(["R:1:12", "R:1:120"]);
});

test("a stored record is merged with the former one, and readers get copies", () => {
  const first = message("1", { name: "a", size: 5 });
  cache.setMessage(first);
  // The first record is stored without copying, so this late change reaches the store. The second
  // one is merged into a new object, which is why `first` keeps the name "a".
  first.url = "found later";
  cache.setMessage(message("1", { name: "b" }));
  // Changes just a copy, so the stored name stays "b".
  cache.getMessage("R:1:1")!.name = "c";
  expect(cache.getMessage("R:1:1")).toMatchObject({ name: "b", size: 5, url: "found later" });
  expect(first.name).toBe("a");
});

test("an entry of the list is not a record", () => {
  // List entries carry `chanaged`, by which the store recognises and refuses them. Accepted, such
  // an entry could pass for a full record.
  cache.setMessage(createTemplateMessage(message("1")) as unknown as PageMessage);
  expect(cache.getAllcurrentMessages()).toEqual([]);
  expect(updateMessageKvs("R:1:1", { name: "a" })).toBeUndefined();
});

test("a message that arrives again is drawn again", () => {
  const list: TemplateMessage[] = [];
  pushNewMessageToState(list, message("1", { sendStatus: "sending", size: 5 }));
  pushNewMessageToState(list, message("2"));
  // Kept from before the repeated push, since that push puts a new entry in the same place.
  const { chanaged } = list[0]!;
  pushNewMessageToState(list, message("1", { sendStatus: "sendOk" }));
  expect(list.map(({ messageId, sendStatus }) => [messageId, sendStatus])).toEqual([
    ["1", "sendOk"],
    ["2", undefined],
  ]);
  expect(list[0]!.chanaged).not.toBe(chanaged);
  // The second report has no size, so the 5 shows that the stored record was merged and not
  // replaced.
  expect(cache.getMessage("R:1:1")).toMatchObject({ size: 5 });
});

test("favourites become one list, and messages in a record have their kind", () => {
  // The records are nested, type 3 inside type 4, to show that `type` becomes `contentType` at
  // both depths.
  const record = { title: "", count: 1, isShareHistory: false, messages: [{ type: 3 }] };
  const forwarded = message("1", {
    sendStatus: "sendFail",
    forwardMessage: { ...record, messages: [{ type: 4, forwardMessage: record }] },
  });
  const favourite = { collectionType: 6, collectionFromType: 0, collectionTime: 9, conversationName: "Team" } as const;
  const [first, second] = disposFavoriteMessages([
    { ...favourite, collectionsId: "a", messages: [forwarded] },
    { ...favourite, collectionsId: "b", messages: [message("2")] },
  ]);
  // The failed status is emptied, and the message carries the id and conversation name of its
  // favourite.
  expect(first).toMatchObject({ collectionId: "a", conversationName: "Team", messageId: "1", sendStatus: "" });
  expect(first!.forwardMessage!.messages[0]).toMatchObject({
    contentType: 4,
    forwardMessage: { messages: [{ contentType: 3 }] },
  });
  expect(second).toMatchObject({ collectionId: "b", messageId: "2" });
});
