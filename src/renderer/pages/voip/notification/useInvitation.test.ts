/*
 * Tests the window that rings for an incoming call, from the first ring to an answer, an ending or
 * the next call in the same window. ring starts useInvitation in an effect scope; a test then
 * answers, sends pushes as the engine would, or moves the fake clock, and reads the outcome from
 * the mocked bridge, windows and sounds. The scope, the call and the ringing flag are shared by
 * the file, so each test has to call ring before it uses them.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope } from "vue";
import type { CallInvitation } from "../../../../bridge/callWindows.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow, ipcInvokeCurrentWindow, ipcOn, ipcSend } from "../../../../bridge/pageHelpers.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../../bridge/testing/enginePushes.ts";
import { playVoipSound, stopVoipSound } from "../../../components/call/sounds.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useUser } from "../../../store/modules/User.ts";
import { type Answer, useInvitation } from "./useInvitation.ts";

vi.mock("../../../../bridge/pageHelpers.ts");
vi.mock("../../../../bridge/ipcBridge.ts");
vi.mock("../../../lib/windowManager.ts");
// Only the two functions that make or end a sound are replaced; everything else in the module
// stays real.
vi.mock("../../../components/call/sounds.ts", async (original) => ({
  ...(await original<object>()),
  playVoipSound: vi.fn(),
  stopVoipSound: vi.fn(),
}));

let page: EffectScope;
let call: ReturnType<typeof useInvitation>;
let isRinging: boolean;
/** The commands sent to the engine, without log lines and the question whether the room is open. */
const sent = () =>
  vi.mocked(request).mock.calls.filter(([name]) => name.startsWith("voip/") && name !== "voip/getCurrentRoom");

/**
 * The caller is "2" and the signed-in person "1", which the pushed member lists below rely on. The
 * cast allows leaving out fields that these tests do not need.
 */
const invitation = (roomType: number, roomId = "9") =>
  ({ currentRoomInfo: { roomId, roomType, memberList: [] }, initiator: { userId: "2" } }) as unknown as CallInvitation;

/** The window rings once the engine has said that the call is open. */
async function ring(roomType: number) {
  page = effectScope();
  call = page.run(() => useInvitation(invitation(roomType)))!;
  // Moving the clock by nothing still lets pending promises settle, so the question about the room
  // has been answered when ring returns.
  await vi.advanceTimersByTimeAsync(0);
}

const isClosed = () => vi.mocked(ipcCloseCurrentWindow).mock.calls.length > 0;

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: "1" as UserId });
  engineAnswers({});
  // The flag follows the latest sound: "call" turns it on, while another sound such as "hangup" or
  // a stop turns it off.
  vi.mocked(playVoipSound).mockImplementation((sound) => {
    isRinging = sound === "call";
  });
  vi.mocked(stopVoipSound).mockImplementation(() => {
    isRinging = false;
  });
});
afterEach(() => {
  // Stopped before the real clock returns, so that any cleanup of the scope still runs against the
  // fake timers.
  page.stop();
  vi.useRealTimers();
});

const enter = (isOpenVideo: boolean) => [
  "voip/enterVoipRoom",
  { reenter: false, roomId: "9", deviceType: 64, isOpenVideo },
];

// Answering by voice turns kind 1 into 2 and kind 3 into 4, and the camera stays closed. An
// accepted video call keeps its kind and opens the camera.
test.each<[string, number, Answer, unknown[], object | undefined]>([
  ["a video call accepted", 1, "accept", enter(true), { roomType: 1, isMulti: false, isChangeToVoice: false }],
  ["a video call by voice", 1, "voice", enter(false), { roomType: 2, isMulti: false, isChangeToVoice: true }],
  ["a group's video call by voice", 3, "voice", enter(false), { roomType: 4, isMulti: true, isChangeToVoice: true }],
  ["a voice call accepted", 2, "accept", enter(false), { roomType: 2, isMulti: false, isChangeToVoice: false }],
  ["a call declined", 2, "decline", ["voip/rejectEnterVoipRoom", { reason: 1, roomId: "9" }], undefined],
])("answering a call: %s", async (_, roomType, how, command, opened) => {
  await ring(roomType);
  expect(isRinging).toBe(true);

  await Promise.all([call.answer(how), call.answer("decline")]); // the second click comes too late
  // A declined call closes its window only after 800 ms, when the tone has ended; the other
  // answers close it without waiting.
  await vi.advanceTimersByTimeAsync(how === "decline" ? 800 : 0);

  expect(sent()).toEqual([command]);
  // A declined call must not open a call window, so the list of calls has to be empty.
  expect(vi.mocked(windowManager.showVoipWin).mock.calls).toEqual(opened ? [[{ roomId: "9", ...opened }]] : []);
  expect([isRinging, isClosed()]).toEqual([false, true]);
});

test("a call whose window cannot open is left again", async () => {
  // Only the first attempt to open the window fails; the mock is back to its usual behaviour
  // afterwards.
  vi.mocked(windowManager.showVoipWin).mockRejectedValueOnce(new Error("no window"));
  await ring(2);
  await call.answer("accept");
  await vi.advanceTimersByTimeAsync(0);
  // The room is entered before the window opens, so a failure there leaves the person inside the
  // room, and a second command has to take them out.
  expect(sent()).toEqual([enter(false), ["voip/closeVoipRoom", { roomId: "9", reason: 1 }]]);
  expect(isClosed()).toBe(true);
});

test("without a network nothing is sent, and the main window says why", async () => {
  await ring(1);
  // Set after the ringing has begun, so the loss of the network is met only when the person
  // answers.
  useUser().UPDATE_NET_UNAVAILABLE(true);
  await call.answer("decline");
  await vi.advanceTimersByTimeAsync(800);
  expect(sent()).toEqual([]);
  expect(ipcSend).toHaveBeenCalledWith("showNoNetworkTips");
  // The hangup tone is still played, and the window closes after it as with an ordinary refusal.
  expect([vi.mocked(playVoipSound).mock.lastCall, isClosed()]).toEqual([["hangup"], true]);
});

// The pairs of times enclose the limits: still open at 64,900 ms and closed at 65,000, still open
// 700 ms after the caller hangs up and closed at 800. When the time is up, the window closes at
// once, without a tone. A push about room "8" does not concern this call.
test.each<[string, (() => void) | undefined, number, boolean]>([
  ["nobody answers", undefined, 64_900, false],
  ["nobody answers for too long", undefined, 65_000, true],
  ["the caller hangs up", () => enginePushes("voip/roomClearWithId", { roomId: "9" }), 700, false],
  ["the tone of that has ended", () => enginePushes("voip/roomClearWithId", { roomId: "9" }), 800, true],
  ["another device has answered", () => enginePushes("voip/roomHasHandle"), 800, true],
  ["the time is up", () => enginePushes("voip/roomInviteTimeOut", { roomId: "9" }), 0, true],
  ["another room closes", () => enginePushes("voip/roomClearWithId", { roomId: "8" }), 1000, false],
])("whether the invitation closes when %s", async (_, happen, ms, closed) => {
  await ring(1);
  happen?.();
  await vi.advanceTimersByTimeAsync(ms);
  // None of these endings sends a command to the engine, whether or not the window closes.
  expect([isClosed(), sent()]).toEqual([closed, []]);
});

test("if the caller hangs up before the window has opened, nothing rings", async () => {
  // A code other than 0 for the current room means here that the call is no longer open.
  engineAnswers({ "voip/getCurrentRoom": { code: 1 } });
  await ring(1);
  expect([isRinging, isClosed()]).toEqual([false, true]);
});

test("joining the call in another way ends the ringing", async () => {
  await ring(4);
  const enter = (roomId: string) =>
    enginePushes("voip/memberChange", { data: { roomId, memberList: [{ userId: "1", status: 2 }, { userId: "2" }] } });
  // The same news about another room must change nothing; only room "9" is the one that rings.
  enter("8");
  expect([isRinging, isClosed()]).toEqual([true, false]);
  enter("9");
  expect(isRinging).toBe(false);
});

test("whether the caller's camera is open decides the kind of the call", async () => {
  await ring(1);
  const memberList = [
    { userId: "2", video: false },
    { userId: "1", video: true },
  ];
  // The data comes as JSON text here and as an object in the test above, so both forms have to be
  // understood. The person's own open camera must not count, which is why it differs from the
  // caller's.
  enginePushes("voip/memberChange", { code: 0, data: JSON.stringify({ memberList }) });
  expect(call.isVideo.value).toBe(false);
});

// In each case something of the former call may still be under way when the next invitation
// arrives, and it must not close or silence the window.
test.each<[string, () => unknown]>([
  ["is over, which the window has not heard yet", () => {}],
  ["is being answered in vain", () => void call.answer("accept")],
  ["has ended in silence", () => enginePushes("voip/roomInviteTimeOut")],
])("the next call rings in the window of a former one that %s", async (_, happen) => {
  await ring(2);
  // Finds the listener that useInvitation registered for "data", so that the test can deliver an
  // invitation as the main process would.
  const [, tell] = vi.mocked(ipcOn).mock.calls.find(([name]) => name === "data")!;
  happen();
  tell(invitation(1, "10") as never);
  // Longer than the 800 ms of the tone, so a closing left over from the former call would show up.
  await vi.advanceTimersByTimeAsync(1000);
  expect([call.room.value.roomId, call.isVideo.value, isRinging, isClosed()]).toEqual(["10", true, true, false]);
});

test("a declined call is hidden while its tone plays, and the next one rings in its window", async () => {
  await ring(2);
  const [, tell] = vi.mocked(ipcOn).mock.calls.find(([name]) => name === "data")!;
  await call.answer("decline");
  // Stops 100 ms before the tone ends: the window is already hidden but not yet closed.
  await vi.advanceTimersByTimeAsync(700);
  expect([vi.mocked(ipcInvokeCurrentWindow).mock.lastCall, isClosed()]).toEqual([["hide"], false]);

  // Arrives while the closing is still pending. The wait that follows passes the 800 ms mark and
  // shows that the closing was called off.
  tell(invitation(1, "10") as never);
  await vi.advanceTimersByTimeAsync(1000);
  expect([call.room.value.roomId, isRinging, isClosed()]).toEqual(["10", true, false]);
  // showInactive brings the window back without taking the focus from what the person is doing.
  expect(ipcInvokeCurrentWindow).toHaveBeenLastCalledWith("showInactive");
});
