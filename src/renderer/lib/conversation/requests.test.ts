/*
 * Runs the request helpers against a mocked bridge and compares their answers with what the
 * conversation cache holds afterwards. `engineAnswers` sets the replies by request name, with an
 * optional fallback for requests that are not named. Each test starts with a conversation that has
 * three unread messages, so that early changes to the cache and their reversal can be seen.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { conversation_cache } from "../conversationCache.ts";
import * as requests from "./requests.ts";

vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../log.ts");

const id = "R:1" as ConversationId;

beforeEach(() => {
  // Recorded calls must not carry over, or the check that the engine was not asked would fail.
  vi.mocked(request).mockReset();
  conversation_cache.setConv({ conversationId: id, unreadCount: 3, markUnRead: false } as ConversationRecord);
});

test.each([
  ["records", () => requests.ipcGetConversationsByIds([id]), []],
  ["one record", () => requests.ipcGetConversationById(id), undefined],
  ["members", () => requests.getGroupMember(id), { users: [], conversationId: id }],
  ["the unread count", () => requests.ipcGetConversationUnreadCountByConversationId(id), 0],
  ["the unread mark", () => requests.ipcMarkUnReadByConversationId(id), { code: 4 }],
])("when the engine refuses %s, callers get an empty answer or the refusal", async (_, ask, expected) => {
  engineAnswers({}, { code: 4 });
  expect(await ask()).toEqual(expected);
  // For the unread mark this shows that the cache changes only after the engine has agreed.
  expect(conversation_cache.getConv(id)).toMatchObject({ markUnRead: false });
});

test("without ids the engine is not asked", async () => {
  expect(await requests.ipcGetConversationsByIds([])).toEqual([]);
  expect(request).not.toHaveBeenCalled();
});

test("conversations are marked as unread and read in the engine", async () => {
  engineAnswers({});
  await requests.ipcMarkUnReadByConversationId(id);
  expect(conversation_cache.getConv(id)?.markUnRead).toBe(true);
  // Without `await`, the next line looks at the cache before the engine's reply is handled: count
  // and mark are cleared ahead of the first wait in the function.
  requests.ipcClearConversationUnreadCountByConversationId(id);
  expect(conversation_cache.getConv(id)).toMatchObject({ markUnRead: false, unreadCount: 0 });
  expect(request).toHaveBeenLastCalledWith("conversation/clearConversationUnreadCount", { conversationId: id });
});

test("a conversation that the engine could not mark as read is unread again", async () => {
  engineAnswers({}, { code: 4 });
  await requests.ipcClearConversationUnreadCountByConversationId(id);
  // The count drops from 3 to 0 at once, and the refusal puts 3 back because the cache still holds
  // 0.
  expect(conversation_cache.getConv(id)?.unreadCount).toBe(3);
});

test.each([
  ["workbench", ["O:1", "Y:10085"]],
  ["userAndConversation", ["O:1", "Y:10085", "FILEASSIST"]],
])("a search of kind %s lists only applications that still exist", async (tag, kept) => {
  const ids = ["O:1", "O:2", "Y:10085", "FILEASSIST"] as ConversationId[];
  // `O:2` asks for application "2", is refused and drops out. `Y:10085` is refused too but needs
  // no application; `FILEASSIST` needs none only outside the workbench.
  const conversations = ids.map((conversationId) => ({ conversationId, creatorId: conversationId.slice(2) }));
  engineAnswers({
    "conversation/getConversations": { data: { conversations } },
    "workbench/getCorpAppInfo": ({ appid }) =>
      appid === "1" ? { data: { appId: 1, appName: "Travel" } } : { code: 1 },
  });
  const found = await requests.ipcGetAppConversationsByIds(ids, tag);
  expect(found.map(({ conversationId }) => conversationId)).toEqual(kept);
  expect(found[0]?.appInfo?.appName).toBe("Travel");
});
