/*
 * Runs the page helpers against an in-memory channel instead of a real host. What a helper
 * requests ends up in `ask`, whose mocked result plays the host's answer, while `page.deliver`
 * plays a message coming in from the host. All tests share this one channel and the mock, so the
 * mock is reset before each test, but listeners stay until they are removed or used up.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PageListener } from "./channel.ts";
import { openMemoryChannel } from "./memoryChannel.ts";
import * as helpers from "./pageHelpers.ts";

const ask = vi.fn<(name: string, args: unknown[]) => unknown>();
const page = openMemoryChannel({ request: (name, args) => ask(name, args) });

beforeEach(() => {
  ask.mockReset();
  helpers.installPageHelpers(page);
});

test("a page's own function with the same name is not replaced", () => {
  const own = () => {};
  // `beforeEach` has already installed both names. One is now taken by the page and the other is
  // free, so the next installation must skip the first and fill the second.
  Reflect.set(globalThis, "ipcOnce", own);
  Reflect.deleteProperty(globalThis, "ipcOn");
  helpers.installPageHelpers(page);
  expect(Reflect.get(globalThis, "ipcOnce")).toBe(own);
  expect(Reflect.get(globalThis, "ipcOn")).toBe(helpers.ipcOn);
});

test("shared values are found with and without the name of the shared object", async () => {
  // Echoes the requested path, so the answer shows what the helper has sent.
  ask.mockImplementation((_, [path]) => path);
  expect(await helpers.ipcGetGlobalAttr("modalWinInfo.winId")).toBe("sharedObject.modalWinInfo.winId");
  expect(await helpers.ipcGetGlobalAttr("sharedObject.homeDir")).toBe("sharedObject.homeDir");
});

test("a refused request names the command", async () => {
  const refusal = new Error("no such window");
  ask.mockRejectedValue(refusal);
  await expect(helpers.ipcInvokeWindow(7, { setSize: [1, 2] })).rejects.toMatchObject({
    message: 'invoke invoke_window remote method error with param [7,{"setSize":[1,2]}]',
    cause: refusal,
  });
  // Arguments of `invoke_session_manager` are replaced by "…" in the error text, unlike the
  // window's size above.
  const cookies = [{ name: "sid", value: "secret" }];
  const injected = helpers.ipcInvoke("invoke_session_manager", { injectCookies: [cookies] });
  await expect(injected).rejects.not.toThrow("secret");
});

test("a failed request that nobody waits for causes no error", async () => {
  ask.mockRejectedValue(new Error("gone"));
  // Resolves although the request fails, because the helper neither waits for it nor passes its
  // rejection on.
  await helpers.ipcCloseWindow(7);
  await helpers.ipcSendMsgByWinId(7, "showNoNetworkTips");
  expect(ask.mock.calls).toEqual([
    ["invoke_window", [7, "close"]],
    ["send_msg_by_winId", [7, "showNoNetworkTips"]],
  ]);
});

test("a callback that is sent to another page is called once, with the message's arguments", () => {
  const callback = vi.fn<PageListener>();
  const { name } = helpers.ipcFunctionWarp(callback);
  // A running count ends each name, so even the same function wrapped twice in one millisecond
  // gets two names.
  expect(helpers.ipcFunctionWarp(callback).name).not.toBe(name);
  page.deliver(name, "first", 1);
  page.deliver(name, "second");
  expect(callback.mock.calls).toEqual([["first", 1]]);
});

test("only functions can be used as callbacks", () => {
  const complaint = vi.spyOn(console, "error").mockReturnValue();
  expect(helpers.ipcFunctionWarp("text")).toBeUndefined();
  expect(complaint).toHaveBeenCalledWith("ipcFunctionWarp receive function only but get", "text");
  complaint.mockRestore();
});

const QUESTION = "MAIN_RENDER_CORPCONFIG";

test.each<[string, Parameters<typeof helpers.ipcOnWithReturn<typeof QUESTION>>[1], unknown]>([
  ["returns", async (_, key) => `${key}!`, "noEditFields!"],
  ["replies later", (reply) => void setTimeout(reply, 0, "later"), "later"],
  ["returns false", () => false, false],
])("a call to another window's page %s", async (_, handler, answer) => {
  const sent: unknown[][] = [];
  ask.mockImplementation((name, args) => {
    // The asker's id travels with the question. That is why the question goes to 4 but the answer
    // goes back to 3.
    if (name === "get_curWinId") return 3;
    // This window is the other one too: the host sends the message back.
    const [id, message, ...rest] = args as [number, string];
    sent.push([id, message]);
    page.deliver(message, ...rest);
  });
  helpers.ipcOnWithReturn(QUESTION, handler);
  // `false` has to arrive as an answer: only `undefined` means that the handler will call `reply`
  // later.
  expect(await helpers.ipcSendToWithCallback(4, QUESTION, "noEditFields")).toBe(answer);
  expect(sent).toEqual([
    [4, QUESTION],
    [3, expect.stringMatching(/^ipc_callback_/)],
  ]);
  // `ipcOnWithReturn` listens with a function of its own, so the handler can only be removed by
  // the message's name. Left in place, it would also answer in the next case.
  helpers.ipcRemoveListener(QUESTION);
});

test("a page answers a request once", async () => {
  helpers.ipcOnWithReturn(QUESTION, (reply) => {
    reply("first");
    reply("second");
    return "third";
  });
  page.deliver(QUESTION, 3, { name: "answer" });
  // The handler's return value is looked at only after an `await`. Without this pause, a wrongly
  // sent "third" would come too late to be noticed.
  await new Promise(setImmediate);
  expect(ask.mock.calls).toEqual([["send_msg_by_winId", [3, "answer", "first"]]]);
});

test("the main window's smallest size fits the screen", async () => {
  vi.stubGlobal("screen", { availWidth: 1920, availHeight: 1040 });
  // Each side is limited by itself: 5000 by 5000 becomes 1920 by 1040. `setSize` passes through
  // unchanged.
  await helpers.ipcInvokeMainWindow({ setMinimumSize: [5000, 5000], setSize: [5000, 5000] });
  await helpers.ipcInvokeMainWindow({ setMinimumSize: [960, 680] });
  expect(ask.mock.calls.map(([, [spec]]) => spec)).toEqual([
    { setMinimumSize: [1920, 1040], setSize: [5000, 5000] },
    { setMinimumSize: [960, 680] },
  ]);
});

test.each([
  [{ code: "Equal", ctrlKey: true }, true],
  [{ code: "Minus", metaKey: true }, true],
  [{ code: "Minus" }, false],
  [{ code: "Digit0", ctrlKey: true }, false],
])("the browser's own action for the key %o is prevented: %s", (key, held) => {
  // Without `cancelable`, `preventDefault` has no effect and `defaultPrevented` would stay false.
  const event = Object.assign(new Event("keydown", { cancelable: true }), key);
  Reflect.apply(globalThis.onkeydown!, globalThis, [event]);
  expect(event.defaultPrevented).toBe(held);
});

test("wrong window calls and answers are compiler errors", async () => {
  // @ts-expect-error there is no such method
  await helpers.ipcInvokeCurrentWindow("getBoundz");
  // @ts-expect-error a size is two numbers
  await helpers.ipcInvokeCurrentWindow({ setSize: 300 });
  // @ts-expect-error the answer is true or false
  const title: string | undefined = await helpers.ipcInvokeWindow(7, "isVisible");
  expect(title).toBeUndefined();
});
