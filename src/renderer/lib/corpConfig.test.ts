/*
 * Runs `corpConfig` in one or two simulated windows inside one process. Every window gets a memory
 * channel and freshly loaded modules, so each has its own stored values and its own idea of
 * whether it keeps the settings. Messages between windows go through the `pages` map, while
 * commands to the engine are answered from `switches` and `answer` and noted in `asked`. A test
 * opens its windows, registers the main one, then changes the answers to see whether a value came
 * from memory or from a new request.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { COMMAND_CHANNEL, PUSH_CHANNEL } from "../../bridge/broadcast.ts";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import type { Command, DataOf } from "../../bridge/native.ts";
import { FeatureSwitchKey, WatermarkScene } from "../../common/codes/organisation.ts";

const MAIN = 1;
const KEY = "qz255_show_mark_unread";

type Page = ReturnType<typeof openMemoryChannel>;
const pages = new Map<number, Page>();
/**
 * Broadcasts are recorded here and delivered to no window, so a new value seen in another window
 * was fetched from the main one.
 */
const pushes: unknown[] = [];
let switches: Record<string, unknown>;
/** The answer to all commands except those about switches. */
let answer: { code: number; data: unknown };
let asked: string[];

beforeEach(() => {
  pages.clear();
  pushes.length = 0;
  switches = { [KEY]: true };
  answer = { code: 0, data: {} };
  asked = [];
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => vi.useRealTimers());

async function openPage(id: number) {
  const page: Page = openMemoryChannel({
    message: (name, [reply, command, args]) => {
      if (name !== COMMAND_CHANNEL) return;
      // The defaults build on each other: a switch is noted by its `key`, organisation data by its
      // `corpInfo_key`, and a command with neither by its own name, such as
      // "message/isReadReceiptMode".
      const { key = String(command), corpInfo_key = key } = (args ?? {}) as { key?: string; corpInfo_key?: string };
      asked.push(corpInfo_key);
      // Tests for presence, not truth: a switch set to false is answered with code 0, a missing
      // one is refused with code 1.
      const switched = key in switches ? { code: 0, data: { data: switches[key] } } : { code: 1, data: {} };
      queueMicrotask(() => page.deliver(String(reply), command === "features/switch" ? switched : answer));
    },
    request: (name, [receiver, message, ...args]) => {
      if (name === "get_mainWinId") return MAIN;
      if (name === "get_curWinId") return id;
      // A message for a window that was not opened is dropped without an error.
      if (name === "send_msg_by_winId") pages.get(Number(receiver))?.deliver(String(message), ...args);
      if (name === PUSH_CHANNEL) pushes.push(receiver);
    },
  });
  pages.set(id, page);
  // Must come before both imports. Otherwise the second window would get the first one's module,
  // with the same `values` and `isOwner`.
  vi.resetModules();
  const { installPageHelpers } = await import("../../bridge/pageHelpers.ts");
  installPageHelpers(page);
  return (await import("./corpConfig.ts")).corpConfig;
}

test("the main window asks the engine once for all windows", async () => {
  // The awaits in the array run one after the other, so one window's module reset cannot fall
  // between another's imports.
  const [main, other] = [await openPage(MAIN), await openPage(2)];
  main.register();
  // The second call returns early, so the handlers are not installed twice.
  main.register();
  expect([await other.get(KEY), await main.get(KEY), await other.get(KEY)]).toEqual([true, true, true]);
  expect(asked).toEqual([KEY]);
});

test("a switch that cannot be read is off until a new request, whose answer reaches all windows", async () => {
  const [main, other] = [await openPage(MAIN), await openPage(2)];
  main.register();
  switches = {};
  expect(await other.get(KEY)).toBe(false);
  switches = { [KEY]: 30 };
  // The refusal was stored as false, so the main window answers from memory and the new 30 is not
  // seen yet.
  expect(await other.get(KEY)).toBe(false);

  await other.refreshForAllWindows(KEY);
  const update = { eventName: "corpConfig/updateKey", eventData: { key: KEY, data: 30 }, pushSeq: expect.any(Number) };
  // `refreshForAllWindows` ends once the message is sent, not when the main window has read the
  // value, hence the waiting.
  await vi.waitFor(() => expect(pushes).toEqual([update]));
  expect(await other.get(KEY)).toBe(30);

  switches = { [KEY]: 40 };
  await main.refreshForAllWindows(KEY);
  await vi.waitFor(() => expect(pushes).toHaveLength(2));
  expect(await other.get(KEY)).toBe(40);
});

// A size of 0 and a refusal both lead to 2147483648. A refused `chatTitleInfo` gives an empty
// object, not the data that came with the refusal. The refused watermark is stored as undefined
// and still requested once, because `get` checks `values.has(key)` and not the value.
test.each([
  ["maxTransferFileSize", 0, { maxTransferFileSize: 5 }, 5],
  ["maxTransferFileSize", 0, { maxTransferFileSize: 0 }, 2147483648],
  ["maxTransferFileSize", 1, {}, 2147483648],
  ["chatTitleInfo", 0, { isShowTel: true }, { isShowTel: true }],
  ["chatTitleInfo", 1, { message: "no" }, {}],
  ["isOpenImageWatermark", 0, { isOpenImageWatermark: true }, true],
  ["isOpenImageWatermark", 1, {}, undefined],
] as const)("%s with code %i and %o", async (key, code, data, expected) => {
  const [main, other] = [await openPage(MAIN), await openPage(2)];
  main.register();
  answer = { code, data };
  expect([await other.get(key), await main.get(key), await other.get(key)]).toEqual([expected, expected, expected]);
  expect(asked).toEqual([key]);
});

const answering = <Name extends Command>(command: Name, data: DataOf<Name>) => ({ command, data });

test.each([
  [
    "a watermark",
    WatermarkScene.OPEN_WEBVIEW_WATERMARKING,
    answering("features/isOpenWaterMarkingScence", { result: true }),
  ],
  [
    "read receipts",
    FeatureSwitchKey.isReadReceiptMode,
    answering("message/isReadReceiptMode", { isReadReceiptMode: true }),
  ],
] as const)("%s is read by its own command", async (_, key, { command, data }) => {
  const main = await openPage(MAIN);
  main.register();
  answer = { code: 0, data };
  expect(await main.get(key)).toBe(true);
  // Without a value `updateCorpConfig` reads again, and the refusal replaces the stored true with
  // false.
  answer = { code: 1, data: {} };
  await main.updateCorpConfig(key);
  expect(await main.get(key)).toBe(false);
  expect(asked).toEqual([command, command]);
});

test("all values are requested again before windows are told", async () => {
  const main = await openPage(MAIN);
  main.register();
  // A given value is stored without a request. The later call without a key reads again the keys
  // already held, here one, which brings back true.
  await main.updateCorpConfig(KEY, false);
  expect(await main.get(KEY)).toBe(false);
  await main.updateCorpConfig();
  expect(pushes).toMatchObject([{ eventName: "corpConfig/allUpdate" }]);
  expect(await main.get(KEY)).toBe(true);

  main.clear();
  switches = { [KEY]: false };
  expect(await main.get(KEY)).toBe(false);
});

test("if the main window does not answer, the engine is asked", async () => {
  const other = await openPage(2);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const value = other.get(KEY);
  // `askOwner` first waits for the id of the main window, so its timer does not exist at once.
  // Running the timers earlier would do nothing.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  vi.runAllTimers();
  expect(await value).toBe(true);
});
