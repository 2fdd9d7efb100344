/*
 * Drives useCall from outside: requests are answered from the table `answers`, engine events come
 * in through `push`, and the outcome is read from the call's state, the recorded requests, the
 * toasts and the close callback. beforeEach renews timers, store and answers, then open starts the
 * call in an effect scope that afterEach stops. An answer must be changed before the step that
 * sends its request. Time is a fake clock, so the waits mirror the durations the call uses.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope } from "vue";
import type { CallParams } from "../../../bridge/callWindows.ts";
import type { VoipMember } from "../../../bridge/commands/calls.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../bridge/message.ts";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeCurrentWindow, ipcSend } from "../../../bridge/pageHelpers.ts";
import type { MemberChange, Pushes } from "../../../bridge/pushes.ts";
import { type EngineAnswer, type EngineAnswers, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../bridge/testing/enginePushes.ts";
import type { Sketch } from "../../../bridge/testing/sketch.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { playVoipSound, stopVoipSound } from "../../components/call/sounds.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { type CallCore, useCall } from "./useCall.ts";

vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");
// Spreads the real module first, so its other exports keep working and just the two functions that
// start and stop sounds become spies.
vi.mock("../../components/call/sounds.ts", async (original) => ({
  ...(await original<object>()),
  playVoipSound: vi.fn(),
  stopVoipSound: vi.fn(),
}));

const ME = "1" as UserId;
const $toast = vi.fn();
appHelper.init({ $toast } as never);
const close = vi.fn();

/**
 * Advancing by 0 ms runs what is due and lets settled promises continue, so the event has been
 * handled when this resolves.
 */
const push = <Name extends keyof Pushes>(...given: Parameters<typeof enginePushes<Name>>) => {
  enginePushes(...given);
  return vi.advanceTimersByTimeAsync(0);
};

type Place = Partial<Omit<VoipMember, "userId">> & { userId: string };
/**
 * The given fields are spread last and override the defaults, which describe a present member with
 * closed camera and muted microphone.
 */
const member = (fields: Place): Sketch<VoipMember> => ({
  status: 2,
  exitReason: 0,
  isOpenVideo: false,
  video: false,
  mute: true,
  ...fields,
});
/**
 * Sends the data as JSON text and without a room id. Other tests push an object with a `roomId`,
 * so both forms are exercised.
 */
const change = (eventType: MemberChange["eventType"], ...members: Place[]) =>
  push("voip/memberChange", { code: 0, data: JSON.stringify({ eventType, memberList: members.map(member) }) });
const gone = (userId: string, exitReason: number): Place => ({ userId, status: 3, exitReason });

let answers: EngineAnswers;
/**
 * Filters and unwraps in one step: a matching call contributes its arguments, others an empty
 * list. The order of sending is kept.
 */
const asked = (command: string) =>
  vi.mocked(request).mock.calls.flatMap(([name, args]) => (name === command ? [args] : []));
const said = () => $toast.mock.calls.map(([{ tips }]) => tips);

let page: EffectScope;
let core: CallCore;

async function open(params: object): Promise<void> {
  page = effectScope();
  // Running inside the scope ties watchers and dispose handlers to `page`, so page.stop() ends
  // them and nothing leaks into the next test.
  core = page.run(() => useCall(params as CallParams, close))!;
  core.initVoipRoom();
  // Lets the opening requests settle. Tests therefore start with a known room, unless they answer
  // its creation with a pending promise.
  await vi.advanceTimersByTimeAsync(0);
}
const begin = (meetingType: number, ...userIds: string[]) =>
  open({ convId: "R:1", meetingType, userIds: [ME, ...userIds] });

beforeEach(() => {
  // Clears recorded calls, which matters because `$toast` and `close` are created once and shared
  // by all tests.
  vi.clearAllMocks();
  vi.useFakeTimers();
  vi.stubGlobal("screen", { availWidth: 1920, availHeight: 1080 });
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: ME, name: "我" });
  vi.mocked(ipcInvokeCurrentWindow).mockImplementation(async (spec) => (spec === "getSize" ? [300, 300] : true));
  // The bounds from which the call window's place is derived; the first test checks the result.
  vi.mocked(ipcGetGlobalAttr).mockResolvedValue({ x: 100, y: 100, width: 1000, height: 700 } as never);
  answers = {
    "profile/getUserList": ({ userIds }) => ({
      data: { users: userIds.map((userId) => ({ userId, name: `n${userId}`, saasUserId: userId })) },
    }),
    "profile/getUser": ({ userId }) => ({ data: { userId, name: `n${userId}` } }),
    "voip/createVoipRoom": { roomId: "9" },
  };
  // Tests go on changing this same object after the hand-over, so a later assignment affects the
  // requests that follow it.
  engineAnswers(answers);
});
afterEach(() => {
  page.stop();
  vi.useRealTimers();
});

test("a call rings all people, opens the devices, and begins when somebody joins", async () => {
  await begin(2, "2");
  expect(asked("voip/createVoipRoom")).toEqual([
    { conversationId: "R:1", userIds: ["1", "2"], voipType: 0, roomId: 0 },
  ]);
  // The caller is present from the start with status 2, while the person being rung has status 1
  // until a member change arrives.
  expect(core.call.plist.map(({ userId, status }) => [userId, status])).toEqual([
    ["1", 2],
    ["2", 1],
  ]);
  expect([asked("voip/openVideo"), asked("voip/openAudio")]).toEqual([[], [{ isEnd: false }]]);
  // Centred on the bounds given in beforeEach: the middle is 100 + 1000 / 2 = 600 and 100 + 700 /
  // 2 = 450, and half of 360 by 642 taken off gives 420 and 129.
  expect(ipcInvoke).toHaveBeenCalledWith(
    "invoke_set_bounds_on_mult_displays",
    { x: 420, y: 129, width: 360, height: 642 },
    { insideScreen: true },
  );

  await change(5, { userId: "1" }, { userId: "2" });
  // The clock starts with the joining, not with the ringing, so 65 seconds from here read 01:05.
  await vi.advanceTimersByTimeAsync(65_000);
  expect(core.call).toMatchObject({ roomStatus: true, timeStr: "01:05" });
  expect(asked("voip/pullVoipStream")).toHaveLength(1);
  // Still one: the microphone opened while ringing is kept when the other person joins.
  expect(asked("voip/openAudio")).toHaveLength(1);
});

test.each([
  [1, "对方已拒绝"],
  [2, "对方未接听"],
  [5001, "对方正在通话中"],
  [5003, "对方未登录"],
  [100, "对方已挂断"],
])("a call of two that ends with reason %i says %s and leaves the room once", async (reason, text) => {
  await begin(1, "2");
  await change(5, { userId: "1", video: true }, gone("2", reason));
  expect(said()).toEqual([text]);
  expect(close).not.toHaveBeenCalled();
  // The text stays for a moment before the window goes, so closing is expected only after both
  // waits.
  await vi.advanceTimersByTimeAsync(1500 + 800);
  // Nobody had joined, so the talking time is 0. Comparing the whole list also proves that the
  // room is left just once.
  expect(asked("voip/closeVoipRoom")).toEqual([{ roomId: "9", talkSecends: 0, reason: 1 }]);
  expect(ipcSend).toHaveBeenCalledWith("retireWindow");
  expect(close).toHaveBeenCalledOnce();
});

test("whoever hangs up can write on while the tone sounds, and a double click hits nothing else", async () => {
  await begin(2, "2");
  core.onEndVoip();
  await vi.advanceTimersByTimeAsync(200);
  // At 200 ms the window still stands and catches the second click of a double click. It is hidden
  // by 300 ms, and closes by 800 ms, after the tone.
  expect(ipcInvokeCurrentWindow).not.toHaveBeenCalledWith("hide");
  await vi.advanceTimersByTimeAsync(100);
  expect(ipcInvokeCurrentWindow).toHaveBeenCalledWith("hide");
  expect(close).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(500);
  expect(close).toHaveBeenCalledOnce();
});

// The two numbers are the exit reasons of members 2 and 3. Calling again is offered when both have
// reason 2 or both 5003; a single 1 or 5001 ends the call instead.
test.each<[string, number[], boolean]>([
  ["nobody answers", [2, 2], true],
  ["nobody is signed in", [5003, 5003], true],
  ["one says no", [2, 1], false],
  ["one is busy", [5001, 2], false],
])("the message for a group call that fails because %s", async (_, [one = 0, other = 0], isAskedAgain) => {
  await begin(4, "2", "3");
  await change(5, { userId: "1" }, gone("2", one), gone("3", other));
  // The two flags exclude each other here: a call that offers to ring again must not have ended.
  expect(core.call).toMatchObject({ showReinviteAll: isAskedAgain, endFlag: !isAskedAgain });
  if (!isAskedAgain) return;
  core.reinviteAll();
  // The caller's own id is left out, and the existing room is used again instead of creating
  // another.
  expect(asked("voip/voipAddMember")).toEqual([{ userIds: ["2", "3"], roomId: "9" }]);
  expect(playVoipSound).toHaveBeenLastCalledWith("call");
});

test("the reason why a member has left is shown for three seconds, and new members get their names", async () => {
  await begin(4, "2", "3");
  await change(5, { userId: "1" }, { userId: "2" }, gone("3", 100), { userId: "4" });
  const shows = () => core.call.plist.find(({ userId }) => userId === "3")?.isShowCloseReason;
  expect(shows()).toBe(true);
  // Member 4 was not among those rung, so the entry is appended and its name has to be looked up.
  expect(core.call.plist.at(-1)).toMatchObject({ userId: "4", status: 2, name: "n4" });
  await vi.advanceTimersByTimeAsync(3000);
  expect(shows()).toBeFalsy();
});

// Between two people the kind follows the cameras: one closed gives 2, both open give 1. A third
// person turns 2 into 4 and 1 into 3, even though the cameras in those rows are closed.
test.each([
  ["a third person makes a group", 2, [{ userId: "1" }, { userId: "2" }, { userId: "3" }], 4],
  ["a third person makes a group that sees each other", 1, [{ userId: "1" }, { userId: "2" }, { userId: "3" }], 3],
  ["one closed camera makes a voice call", 1, [{ userId: "1", video: true }, { userId: "2" }], 2],
  [
    "two open cameras make a video call",
    2,
    [
      { userId: "1", video: true },
      { userId: "2", video: true },
    ],
    1,
  ],
])("the kind of a call changes: %s", async (_, kind, members, expected) => {
  await begin(kind, "2");
  await change(5, ...members);
  expect(core.call.meetingType).toBe(expected);
});

test.each([
  [34, "其他终端已在通话中"],
  [61, "对方不是你的联系人，无法呼叫"],
  [6, "你还不是对方的联系人，无法呼叫"],
  [4, "网络不可用，请稍后再试"],
  [1, "呼叫失败"],
])("a call refused with code %i shows the reason and closes", async (code, text) => {
  // Set before begin, because the room is requested while the call opens.
  answers["voip/createVoipRoom"] = { code };
  await begin(2, "2");
  await vi.advanceTimersByTimeAsync(3000); // as long as the longest of these texts takes to read
  // The empty list matters: no room was created, so there is none to leave, yet the window must
  // close once.
  expect([said(), asked("voip/closeVoipRoom"), close.mock.calls.length]).toEqual([[text], [], 1]);
});

test("a call cancelled before its room exists leaves that as soon as it does", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  answers["voip/createVoipRoom"] = promise.then(() => ({ roomId: "9" }));
  await begin(2, "2");
  core.onEndVoip();
  // Even long after hanging up the window has to stay, since it still waits for the id it needs to
  // leave the room.
  await vi.advanceTimersByTimeAsync(5000);
  expect(close).not.toHaveBeenCalled();
  resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked("voip/closeVoipRoom")).toEqual([{ roomId: "9", talkSecends: 0, reason: 1 }]);
  // The one order is to end the audio: the late answer must not open the microphone of a cancelled
  // call.
  expect(asked("voip/openAudio")).toEqual([{ isEnd: true }]);
  expect(close).toHaveBeenCalledOnce();
});

test("hanging up leaves the room at once, although a device is still being opened", async () => {
  await begin(2, "2");
  // Replaced after begin, so the first opening has succeeded and the next audio request stays
  // pending forever. Hanging up must not wait for it.
  answers["voip/openAudio"] = new Promise(() => {});
  core.onEndVoip();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked("voip/closeVoipRoom")).toHaveLength(1);
});

test("when the other person hangs up, the room is left at once and the reason shown for a moment", async () => {
  await begin(2, "2");
  await change(5, { userId: "1" }, { userId: "2" });
  await change(5, { userId: "1" }, gone("2", 100));
  // The request has gone out already while the window is still open to show the text.
  expect([said(), asked("voip/closeVoipRoom").length, close.mock.calls.length]).toEqual([["对方已挂断"], 1, 0]);
  await vi.advanceTimersByTimeAsync(1500 + 800);
  // The count stays at 1, so closing the window after the pause does not leave the room a second
  // time.
  expect([asked("voip/closeVoipRoom").length, close.mock.calls.length]).toEqual([1, 1]);
});

test("events that arrive before the room's id is known are applied later, those of other rooms never", async () => {
  const { promise, resolve } = Promise.withResolvers<EngineAnswer<"voip/createVoipRoom">>();
  answers["voip/createVoipRoom"] = promise;
  await begin(2, "2");
  await push("message/receiveEnd", { messages: [record("R:1", 3)] }); // belongs to the call before
  expect(core.call.endFlag).toBe(false);
  const hear = (roomId: string, ...members: Place[]) =>
    push("voip/memberChange", { data: { roomId, eventType: 5, memberList: members.map(member) } });
  // At this moment neither event can be matched to the call, as its room is unknown. Both have to
  // be held back, and the state below must not move.
  await hear("8", { userId: "1", status: 1 }, { userId: "3" });
  await hear("9", { userId: "1" }, gone("2", 5001));
  expect(core.call).toMatchObject({ roomStatus: false, plist: [{ userId: "1" }, { userId: "2", status: 1 }] });
  resolve({ roomId: "9" });
  await vi.advanceTimersByTimeAsync(0);
  // Shows that the event of room 9 was applied after the id arrived, with reason 5001 deciding the
  // text.
  expect(said()).toEqual(["对方正在通话中"]);
  // Person 3 appeared only in the event of room 8; a third entry would mean that it was applied
  // too.
  expect(core.call.plist).toHaveLength(2);
});

test("a group that cannot be called again sees the reason, and can try once more", async () => {
  await begin(4, "2", "3");
  await change(5, { userId: "1" }, gone("2", 2), gone("3", 2));
  answers["voip/voipAddMember"] = { code: 62 };
  core.reinviteAll();
  await vi.advanceTimersByTimeAsync(0);
  expect(said()).toEqual(["无外部联系人权限，无法呼叫，如需权限请联系管理员"]);
  // Trying again takes the offer away for the time of the request, so a refusal has to bring it
  // back.
  expect(core.call.showReinviteAll).toBe(true);
  // The ringing starts before the answer is known and must be stopped once the refusal arrives.
  expect(stopVoipSound).toHaveBeenCalledAfter(vi.mocked(playVoipSound));
});

test("somebody who leaves while names are loading does not reappear", async () => {
  const names = Promise.withResolvers<EngineAnswer<"profile/getUserList">>();
  const users = ["1", "2", "3"].map((userId) => ({ userId, name: `n${userId}` }));
  answers["voip/getCurrentRoom"] = { memberList: users.map(({ userId }) => member({ userId })) };
  answers["profile/getUserList"] = names.promise;
  // Empties the name cache, so that the names have to come from the pending request; otherwise the
  // race would not occur.
  userPool.clear();
  await open({ roomId: "7", roomType: 4 });
  await change(5, { userId: "1" }, { userId: "2" }, gone("3", 100));
  names.resolve({ data: { users } });
  await vi.advanceTimersByTimeAsync(100);
  // Person 3 gets the late name but keeps status 3: the loaded names must be merged into the
  // present list, not into the one read at the start.
  expect(core.call.plist).toMatchObject([{ userId: "1" }, { userId: "2" }, { userId: "3", status: 3, name: "n3" }]);
});

test("the offer to call a group again disappears when somebody joins", async () => {
  await begin(4, "2", "3");
  await change(5, { userId: "1" }, gone("2", 2), gone("3", 2));
  expect(core.call.showReinviteAll).toBe(true);
  // One joined member is enough, although person 3 is still reported with reason 2.
  await change(5, { userId: "1" }, { userId: "2" }, gone("3", 2));
  expect(core.call.showReinviteAll).toBe(false);
});

test("if the room cannot be read, the call is reported as over and its window closes", async () => {
  answers["voip/getCurrentRoom"] = { code: 1 };
  // A room id instead of a conversation and user ids means joining an existing room, so its
  // members are read first.
  await open({ roomId: "7", roomType: 4 });
  await vi.advanceTimersByTimeAsync(1500 + 800);
  expect([said(), close.mock.calls.length]).toEqual([["通话已结束"], 1]);
});

// For two people the other's exit reason gives the text, while a group gets the general one. In
// the last row person 3 still has status 1, which keeps the call alive without a message.
test.each<[kind: number, others: Place[], text: string | undefined]>([
  [1, [gone("2", 100)], "对方已挂断"],
  [4, [gone("2", 100), gone("3", 2)], "通话已结束"],
  [4, [gone("2", 100), { userId: "3", status: 1 }], undefined],
])("joining a call of kind %i in which nobody is left %j shows %s", async (roomType, others, text) => {
  answers["voip/getCurrentRoom"] = { memberList: [{ userId: "1" }, ...others].map(member) };
  await open({ roomId: "7", roomType });
  await vi.advanceTimersByTimeAsync(1500 + 800);
  expect([said(), close.mock.calls.length]).toEqual(text ? [[text], 1] : [[], 0]);
  expect(asked("voip/openAudio")).toEqual([{ isEnd: text !== undefined }]); // nobody's microphone opens for it
});

// The events are wrapped in functions because the table is built before a call exists; they may be
// pushed only after begin.
test.each<[string, () => Promise<unknown>, boolean]>([
  ["its room is closed", () => push("voip/roomClearWithId", { roomId: "9" }), true],
  ["another room is closed", () => push("voip/roomClearWithId", { roomId: "8" }), false],
  ["an invitation runs out", () => push("voip/roomInviteTimeOut", { roomId: "9" }), false],
  ["a call was missed here", () => push("message/receiveEnd", { messages: [record("R:1", 3)] }), true],
  [
    "the other one's own call was missed",
    () => push("message/receiveEnd", { messages: [record("R:1", 3, "2")] }),
    false,
  ],
  ["a call was missed elsewhere", () => push("message/receiveEnd", { messages: [record("R:2", 3)] }), false],
])("whether a call ends when %s", async (_, happen, ends) => {
  await begin(2, "2");
  await happen();
  // Room events must carry this room's id, and a missed call must match in conversation and also
  // have this user as sender. A timed-out invitation does not end the call even in its own room.
  expect(core.call.endFlag).toBe(ends);
});

function record(conversationId: string, recordType: 1 | 3, sender = "1"): Sketch<MessageRecord> {
  return { conversationId, contentType: ContentType.kPVMergeSingleMsg, recordType, sender };
}

test("somebody who is rung in another room does not appear in this call", async () => {
  await begin(2, "2");
  await change(5, { userId: "1" }, { userId: "2" });
  // Person 1 is in both rooms. Applied by mistake, this event would add person 3, set the own
  // status to 1 and alter the kind, which the check below rules out.
  const memberList = [member({ userId: "3", video: true }), member({ userId: "1", status: 1, video: true })];
  await push("voip/memberChange", { code: 0, data: { roomId: "8", eventType: 3, memberList } });
  expect(core.call).toMatchObject({ meetingType: 2, plist: [{ userId: "1", status: 2 }, { userId: "2" }] });
});

// Devices

test.each<[string, EngineAnswers, string | undefined, number, boolean]>([
  [
    "the camera",
    { "voip/openVideo": { code: 164 }, "voip/openAudio": { code: 169 } },
    "打开视频失败，请检查你的摄像头或者摄像头权限是否开启",
    2,
    false,
  ],
  [
    "the microphone",
    { "voip/openAudio": { code: 168 } },
    "打开音频失败，请检查你的麦克风或者麦克风权限是否开启",
    1,
    false,
  ],
  [
    "everything",
    { "voip/openVideo": { code: 171 }, "voip/openAudio": { code: 171 } },
    "打开视频和音频失败，未检测到你的设备",
    2,
    false,
  ],
  ["a camera that opens in time", { "voip/openVideo": { code: 1 } }, "打开失败，未检测到你的设备", 2, true],
  ["nothing but a remark", { "voip/openVideo": { code: 162 }, "voip/openAudio": { code: -3 } }, undefined, 1, true],
])("without %s a video call says so once and continues", async (_, refusals, text, kind, isHeard) => {
  Object.assign(answers, refusals);
  await begin(1, "2");
  await vi.advanceTimersByTimeAsync(1000);
  // One entry at most: when camera and microphone both fail, the two refusals are joined into a
  // single message.
  expect(said()).toEqual(text ? [text] : []);
  expect(core.call).toMatchObject({ meetingType: kind, audio: isHeard, endFlag: false });
});

test("whoever has no camera still sees all others in a meeting", async () => {
  answers["voip/getCurrentRoom"] = { memberList: [{ userId: "1" }, { userId: "2" }].map(member) };
  answers["voip/openVideo"] = { code: 171 };
  await open({ roomId: "7", roomType: 3, meeting: { id: "5", topic: "", isMuted: false } });
  await vi.advanceTimersByTimeAsync(1000);
  // Losing the own camera changes kind 3 to 4 and does not end the meeting.
  expect(core.call).toMatchObject({ meetingType: 4, isVideoOpen: false });
});

test("if a microphone cannot be muted, its button shows that and nothing more is sent", async () => {
  await begin(2, "2");
  answers["voip/mute"] = { code: 169 };
  core.onControlPV({ key: "audio", value: false });
  // The button changes before the engine has answered; the refusal then sets it back to true.
  expect(core.call.audio).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(core.call.audio).toBe(true);
  // Restoring the button must not count as another press, which would send a second order.
  expect(asked("voip/mute")).toEqual([{ mute: true }]);
});

test("two quick clicks on the camera button send one order", async () => {
  await begin(3, "2", "3");
  // Forgets the requests made while opening, so that the list below holds just what the clicks
  // caused.
  vi.mocked(request).mockClear();
  core.onControlPV({ key: "video", value: true });
  core.onControlPV({ key: "video", value: true });
  await vi.advanceTimersByTimeAsync(1000);
  // For the camera `value: true` means closing it, hence `isEnd: true`, whereas for the microphone
  // `value: false` mutes. The second click arrives while the first is under way and adds nothing.
  expect(asked("voip/openVideo")).toEqual([{ isEnd: true }]);
  expect(core.call).toMatchObject({ meetingType: 4, isVideoOpen: false });
});

test("without a network nothing is sent, and microphone and camera stay as they are", async () => {
  await begin(3, "2", "3");
  vi.mocked(request).mockClear();
  useUser().UPDATE_NET_UNAVAILABLE(true);
  // Yields false for audio and true for video, so both presses ask to switch off. The state below
  // stays on, which shows that neither took effect.
  for (const key of ["audio", "video"] as const) core.onControlPV({ key, value: key === "video" });
  await vi.advanceTimersByTimeAsync(1000);
  expect(request).not.toHaveBeenCalled();
  expect(core.call).toMatchObject({ audio: true, isVideoOpen: true });
  expect(ipcSend).toHaveBeenCalledWith("showNoNetworkTips");
});
