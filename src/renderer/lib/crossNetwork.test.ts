/*
 * Checks when content from the other network is refused, and what the person is told. The bridge
 * is mocked: `answer` sets what the two requests return, and `push` calls the listener that the
 * manager registered. All tests share one manager, so it is cleared after each, which makes the
 * next question ask again.
 */
import { afterEach, expect, type Mock, test, vi } from "vitest";
import type { MessageRestrictions, RestrictionRules } from "../../bridge/commands/setting.ts";
import { onPush, removePushListener, request } from "../../bridge/ipcBridge.ts";
import { ContentType } from "../../common/codes/message.ts";
import { type AppContext, appHelper } from "./appHelper.ts";
import { type Crossing, crosssNetworkManager as manager } from "./crossNetwork.ts";

vi.mock("../../bridge/ipcBridge.ts");

const engine = { request: request as Mock, onPush: onPush as Mock, removePushListener };

const show = vi.fn();
appHelper.init({ dialog: { show } } as unknown as AppContext);

const { IMAGE, FILE, VOICE, VIDEO, TEXT } = ContentType;
const { ACTION } = manager;
const rules = (out2in: Partial<RestrictionRules>, in2out = {}) => ({ out2in, in2out }) as MessageRestrictions;
/**
 * Calls the listener registered last, so the manager must have been started before.
 */
const push = (eventName: string, eventData: object) => engine.onPush.mock.lastCall?.[0]({ eventName, eventData });
const picture: Crossing = { contentType: IMAGE, netStatus: 1 };
const NO_PICTURES = rules({ restrictedImage: true });

/**
 * With the default 2 the engine places this side in another network than `picture`, which comes
 * from 1, so its rules apply.
 */
function answer(restrictions: MessageRestrictions, netStatus = 2) {
  engine.request.mockImplementation(async (command) => ({
    code: 0,
    data: command === "restricted/getNetStatus" ? { netStatus } : restrictions,
  }));
}

afterEach(() => {
  manager.clear();
  show.mockClear();
  vi.useRealTimers();
});

const PDF = rules({ restrictedFileType: ["PDF"] });

// The message's `netStatus` says where it was made, `ownNetwork` where it is read. Status 1
// selects `out2in`, anything else `in2out`, also when it is missing. "Report.pdF" gives the
// extension "pdf", which equals the listed "PDF" in lower case, while "pdf.txt" gives "txt". In
// the other direction `in2out` is empty, so the picture passes.
test.each<[string, Crossing, MessageRestrictions, ownNetwork: number, boolean]>([
  ["a listed extension in any case", { contentType: FILE, name: "Report.pdF", netStatus: 1 }, PDF, 2, true],
  ["another extension", { contentType: FILE, name: "pdf.txt", netStatus: 1 }, PDF, 2, false],
  ["made in this network", { contentType: FILE, name: "a.pdf", netStatus: 1 }, PDF, 1, false],
  ["made without restrictions", { ...picture, netStatus: 0 }, NO_PICTURES, 2, false],
  ["read without restrictions", picture, NO_PICTURES, 0, false],
  ["the other direction", { ...picture, netStatus: 2 }, NO_PICTURES, 1, false],
  ["of no network: from inside", { contentType: FILE }, rules({}, { restrictedAllFile: true }), 2, true],
  ["a picture", picture, NO_PICTURES, 2, true],
  ["a picture in a list of files", { messageType: 1, netStatus: 1 }, NO_PICTURES, 2, true],
  ["what the engine has let through", { ...picture, isNativeSendMessage: true }, NO_PICTURES, 2, false],
  ["a voice", { contentType: VOICE, netStatus: 1 }, rules({ restrictedVoice: true }), 2, true],
  ["a video", { contentType: VIDEO, netStatus: 1 }, rules({ restrictedVideo: true }), 2, true],
  ["a text", { contentType: TEXT, netStatus: 1 }, rules({ restrictedAllFile: true }), 2, false],
])("whether content of another network is restricted: %s", async (_, message, restrictions, netStatus, isLimited) => {
  answer(restrictions, netStatus);
  await manager.init();
  expect(manager.checkIsLimited({ message })).toBe(isLimited);
  expect(show).not.toHaveBeenCalled();
});

test("only opening and copying are refused, with the organisation's text", async () => {
  answer(NO_PICTURES);
  await manager.init();
  // The other four actions return false before the rules are looked at.
  const refused = Object.values(ACTION).filter((action) => manager.checkIsLimited({ message: picture, action }));
  expect(refused).toEqual([ACTION.open, ACTION.copy]);
  expect(show).toHaveBeenLastCalledWith({ message: "无法查看", buttons: ["确定"] });
  push("config/restrictedMessageType", rules({ restrictedImage: true, clickTips: "请到外网查看" }));
  manager.checkIsLimited({ message: picture, action: ACTION.open });
  expect(show.mock.lastCall?.[0].message).toBe("请到外网查看");
  // A mark already on the message wins over the rules, even when it is false.
  expect(manager.checkIsLimitedInCache({ message: { ...picture, isNetworkLimited: false } })).toBe(false);
});

test("nothing can be opened before the rules are known, and a failed request is repeated", async () => {
  vi.useFakeTimers();
  engine.request.mockResolvedValue({ code: 4 });
  // This question also starts the manager, which sends the first requests.
  expect(manager.markOf(picture)).toBeUndefined();
  // Lets the failed answers arrive, which sets the timer for the repetition that is run below.
  await vi.advanceTimersByTimeAsync(0);
  expect(manager.checkIsLimitedInCache({ message: picture })).toBe(true);
  answer(rules({}));
  await vi.runOnlyPendingTimersAsync();
  expect(manager.markOf(picture)).toBe(false);
});

test("an answer does not replace rules that were pushed after the request", async () => {
  answer(rules({}), 0);
  // The requests go out during this call, before the pushes. Their answers would set the network
  // to 0, which lifts all restrictions, but each pushed value differs from the one noted at the
  // start and is kept.
  const started = manager.init();
  push("config/netStatus", { netStatus: 2 });
  push("config/restrictedMessageType", NO_PICTURES);
  await started;
  expect(manager.markOf(picture)).toBe(true);
});
