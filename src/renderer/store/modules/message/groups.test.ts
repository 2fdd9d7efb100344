/*
 * Drives the conversation actions through the message store while the bridge is mocked. `answer`
 * fixes what the engine returns, a store action runs, and the tests then look at its result, the
 * dialog, the name window or the lists. Dialog buttons are pressed by calling the callback that
 * the dialog mock recorded. The pinia and the conversation cache are renewed before each test,
 * since both would carry conversations over.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { DialogOptions, DialogResult } from "../../../../bridge/dialog.ts";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../../bridge/testing/enginePushes.ts";
import { type AppContext, appHelper } from "../../../lib/appHelper.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { CODE } from "../../../lib/permission/constant.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useMessage } from "../Message.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

const id = "E:1" as ConversationId;
const userIds = ["1", "2"] as UserId[];
const dialog = vi.fn<(options: DialogOptions, answered?: (answer: DialogResult) => void) => void>();
const renew = vi.spyOn($permission, "checkPermission");
const verify = vi.spyOn(windowManager, "showVerifyRealNameWin").mockResolvedValue(undefined);

beforeEach(() => {
  setActivePinia(createPinia());
  conversation_cache.reset();
  // The mocks are made once for the module, so their recorded calls are emptied here. Clearing
  // keeps their implementations, so `verify` still resolves.
  vi.clearAllMocks();
  vi.spyOn(console, "error").mockReturnValue();
  appHelper.init({ $dialog: { show: dialog } } as unknown as AppContext);
});

/**
 * One code goes to creating, adding and removing. `found` is what a lookup of conversations
 * returns; its empty default makes a new conversation unreadable even with code 0.
 */
function answer(code: number, message?: string, found: Partial<ConversationRecord>[] = []) {
  const changed = { code, message, data: { conversationId: id } };
  engineAnswers({
    "conversation/getConversations": { data: { conversations: found } },
    "conversation/createConversation": changed,
    "conversation/addConversationMembers": changed,
    "conversation/removeConversation": { code },
  });
}

test.each([
  ["the engine's reason", 5, "人数已满", "人数已满"],
  ["a sentence of our own when there is none", 5, undefined, "操作失败"],
  ["the same when the new conversation cannot be read", 0, undefined, "操作失败"],
  ["who has to prove their name", -3028, undefined, "为了方便对方准确识别你，创建外部会话前请先完成实名认证。"],
])("a conversation that cannot be created shows %s", async (_, code, message, shown) => {
  answer(code, message);
  expect(await useMessage().createConversation({ userIds })).toBeNull();
  expect(dialog.mock.calls.map(([options]) => options.message)).toEqual([shown]);
  // Index 1 is the second button. A plain refusal is shown without a callback, so the optional
  // call does nothing there; with -3028 it opens the name window.
  dialog.mock.lastCall?.[1]?.({ index: 1 });
  expect(verify).toHaveBeenCalledTimes(code === -3028 ? 1 : 0);
});

test.each([
  ["goes on once it is given", false, 1],
  ["is over with the window: a name given later is for something else", true, 0],
])("a chat that needs a verified name %s", async (_, isClosedBefore, times) => {
  answer(-3028);
  const goOn = vi.fn();
  await useMessage().createConversation({ userIds, goOn });
  dialog.mock.lastCall?.[1]?.({ index: 1 });
  // The window was given the function that ends the wait; calling it plays the window being closed
  // before the name arrives.
  if (isClosedBefore) verify.mock.lastCall?.[0]?.();
  enginePushes("renderSync/verifyRealName");
  expect(goOn).toHaveBeenCalledTimes(times);
});

test.each([
  ["is given: it goes on by itself", CODE.success, id],
  ["is not: there is no other dialog", CODE.authCanceled, null],
])("an expired authorisation is requested again, and %s", async (_, code, outcome) => {
  answer(-18000088);
  // The engine's answer becomes 0 before `done`, so a second request would succeed. With
  // `authCanceled` none is sent, and the outcome is null.
  renew.mockImplementation(async (_, done) => {
    answer(0);
    done({ code });
  });
  expect(await useMessage().addConversationMembers({ conversationId: id, userIds })).toBe(outcome);
  expect(renew).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ authExpired: true }), expect.anything());
  expect(dialog).not.toHaveBeenCalled();
});

test.each([
  ["opened where it lies", {}, id, 1],
  ["only listed", { isSetCurrent: false }, "", 1],
  ["only listed, and the view stays where it is", { jumpTo: false }, "", 0],
])("a new conversation is %s", async (_, options, open, level) => {
  answer(0, undefined, [{ conversationId: id, externalType: "outerConv", status: 0, modifyTime: 1 }]);
  const store = useMessage();
  expect(await store.createConversation({ userIds, ...options })).toMatchObject({ conversationId: id });
  expect(store.outerconvs.map(({ conversationId }) => conversationId)).toEqual([id]);
  // An external conversation is at level 1. Without `isSetCurrent` the level still changes but the
  // open id stays empty; without `jumpTo` the level stays 0 as well.
  expect([store.currentConversationId, store.currentLevel.chat]).toEqual([open, level]);
});

test.each([
  ["refused", 5, true],
  ["done", 0, false],
])("removing a conversation is %s", async (_, code, stays) => {
  const store = useMessage();
  // The conversation is listed first, so that code 5 can leave one entry and code 0 none.
  store.ADD_OR_UPDATE_CONVERSATION({ conversationId: id, status: 0, modifyTime: 1 } as ConversationRecord);
  answer(code);
  expect((await store.removeConversation(id)).code).toBe(code);
  expect(store.conversations).toHaveLength(stays ? 1 : 0);
});
