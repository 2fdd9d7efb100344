/*
 * Plays an application's menu without an engine: requests, browser windows and toasts are mocked,
 * and the store's local lines go into a map. Each test gets a new store and a new effect scope, so
 * no waiting carries over from the test before. One table covers items that send no request, and
 * the last test follows several questions through overlapping answers.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { effectScope } from "vue";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../../bridge/testing/enginePushes.ts";
import { toast } from "../../../lib/appHelper.ts";
import { openBrowser } from "../../../lib/browserWindows.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useAnswer } from "./useAnswer.ts";

vi.mock("../../../../bridge/ipcBridge.ts");
vi.mock("../../../lib/browserWindows.ts");
vi.mock("../../../lib/appHelper.ts");

const CHAT = "O:4003" as ConversationId;
const WAITING = "收取消息中...";
/** The texts of the lines that the page itself adds to the conversation. */
let lines: Map<MessageId, string>;
let scope = effectScope();
let choose: ReturnType<typeof useAnswer>;

beforeEach(() => {
  // A store can only be created once a Pinia is active.
  setActivePinia(createPinia());
  lines = new Map();
  const store = useMessage();
  // The body has no await, so the line is in the map as soon as `press` returns. Removal follows
  // in a later microtask, which is why the tests wait for it.
  vi.spyOn(store, "addLocalControlMessages").mockImplementation(async (said) => {
    for (const { messageId, controlContent = "" } of said) lines.set(messageId, controlContent);
  });
  vi.spyOn(store, "DEL_MESSAGES").mockImplementation((ids) => {
    for (const id of ids) lines.delete(id);
  });
  scope = effectScope();
  // onScopeDispose needs an active scope, and stopping this one after the test ends any waiting.
  choose = scope.run(() => useAnswer({ appId: 4003, conversationId: CHAT }))!;
});
afterEach(() => {
  scope.stop();
  vi.clearAllMocks();
});

const press = (type: number, url = "") => choose({ name: "", type, url, key: "today", subButtons: [] });
const said = () => [...lines.values()];

/** A request to the application that is not answered yet. */
function asked() {
  // The request stays open until the test calls the returned function with a code, so other events
  // can come in between.
  const { promise, resolve } = Promise.withResolvers<{ code: number }>();
  engineAnswers({ "workbench/reportAppEvent": promise });
  press(1);
  return (code: number) => resolve({ code });
}

function receive(conversationId: string) {
  enginePushes("message/receiveEnd", { messages: [{ conversationId }] });
}

// An address with zipapp opens even with type 1, which would otherwise ask the application. Type 5
// lies in the range for phones, 9 beyond it.
test.each([
  ["a page", 2, "https://a.example/", "opens"],
  ["no address", 2, "a.example", undefined],
  ["a page for phones, of whatever type", 1, "zipapp://a", "opens"],
  ["a function of the phone", 5, "", "请在手机端操作"],
  ["an unknown one", 9, "", undefined],
])("the effect of a menu item with %s", (_, type, url, expected) => {
  press(type, url);
  expect(vi.mocked(openBrowser).mock.calls.length > 0 ? "opens" : said()[0]).toBe(expected);
  expect(request).not.toHaveBeenCalled();
});

test("an application is asked one question at a time, and its message ends the waiting", async () => {
  const answer = asked();
  // The first question is still waiting, so this click does nothing.
  press(1);
  expect(request).toHaveBeenCalledTimes(1);
  expect(said()).toEqual([WAITING]);
  receive("O:1");
  expect(said()).toEqual([WAITING]);
  receive(CHAT);
  await vi.waitFor(() => expect(said()).toEqual([]));

  const next = asked();
  // This answers the first question, whose waiting a message has already ended. The line now
  // belongs to the second and has to stay.
  answer(0);
  await Promise.resolve();
  expect(said()).toEqual([WAITING]);
  next(1);
  await vi.waitFor(() => expect(said()).toEqual([]));
  expect(toast).toHaveBeenCalledWith("消息获取失败");
  // A failed question also has to make room for the next one.
  asked();
  expect(said()).toEqual([WAITING]);
});
