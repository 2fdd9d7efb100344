/*
 * Tests the meeting notice without a window, an engine or real time. Each test starts the
 * composable through begin in an effect scope of its own, then answers it, sends pushes or moves
 * the fake clock. The results are read from the mocks: whether the sound is on, whether the window
 * was asked to close, and which rejections were sent. The scope has to be stopped after each test,
 * because that releases the timer and the sound.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope } from "vue";
import type { MeetingInvitation } from "../../../bridge/callWindows.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../bridge/testing/enginePushes.ts";
import { MeetingStatus } from "../../../common/codes/meeting.ts";
import { playVoipSound, stopVoipSound } from "../../components/call/sounds.ts";
import { enterMeeting, getMeetingDetail } from "../../store/meetings/meetingUtils.ts";
import { useMeetingNotice } from "./useMeetingNotice.ts";

vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../store/meetings/meetingUtils.ts");
// Just the two functions that make or stop sound are replaced; VoipSound stays real, since the
// composable passes its values to playVoipSound.
vi.mock("../../components/call/sounds.ts", async (original) => ({
  ...(await original<object>()),
  playVoipSound: vi.fn(),
  stopVoipSound: vi.fn(),
}));

let page: EffectScope;
let notice: ReturnType<typeof useMeetingNotice>;
/**
 * Follows the last call to the sound mocks: true after the call sound, false after another sound
 * or a stop.
 */
let isRinging: boolean;

/** The notice rings once the engine has said that the meeting is open. */
async function begin(isVideo = true) {
  const meeting = { meetingId: "830001", isVideo, members: [], mvIdList: [] };
  page = effectScope();
  notice = page.run(() => useMeetingNotice({ roomData: { roomId: "9", meeting } } as unknown as MeetingInvitation))!;
  // Moves no time, but lets the pending promises settle, so that the answer about the room has
  // arrived and the ringing has been decided.
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * Calls are counted from the mocks, so both helpers depend on beforeEach clearing the earlier
 * ones.
 */
const isClosed = () => vi.mocked(ipcCloseCurrentWindow).mock.calls.length > 0;
const rejections = () => vi.mocked(request).mock.calls.filter(([name]) => name === "voip/rejectEnterVoipRoom");

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  setActivePinia(createPinia());
  engineAnswers({});
  vi.mocked(enterMeeting).mockResolvedValue({ code: 0 });
  vi.mocked(playVoipSound).mockImplementation((sound) => {
    isRinging = sound === "call";
  });
  vi.mocked(stopVoipSound).mockImplementation(() => {
    isRinging = false;
  });
});
// Stopping the scope runs the composable's cleanup, which clears its timer and, through the stop
// mock, sets isRinging back to false. It comes first, while the fake clock that made the timer is
// still installed.
afterEach(() => {
  page.stop();
  vi.useRealTimers();
});

// Video is on when both the meeting and the person's choice have it; a voice meeting entered with
// video still gives false.
test.each([
  ["a video meeting entered", true, true, true],
  ["a video meeting by voice", true, false, false],
  ["a voice meeting entered", false, true, false],
])("answering the invitation to a meeting: %s", async (_, isVideo, withVideo, isOpenVideo) => {
  await begin(isVideo);
  expect(isRinging).toBe(true);
  // A double click: the first call sets isBusy before it awaits anything, so the second returns at
  // once and enterMeeting is called once.
  await Promise.all([notice.enter(withVideo), notice.enter(withVideo)]);
  expect(vi.mocked(enterMeeting).mock.calls).toEqual([["830001", { enter_type: 1, isOpenVideo }]]);
  expect([isRinging, isClosed(), rejections()]).toEqual([false, true, []]);
});

// The promise is held open to keep the notice in the middle of entering. Neither the engine's
// timeout push nor a full minute may close it then; the successful answer does.
test("the notice stays beyond the ringing time while the person is entering the meeting", async () => {
  const { promise, resolve } = Promise.withResolvers<{ code: number }>();
  vi.mocked(enterMeeting).mockReturnValue(promise);
  await begin();
  const entered = notice.enter(true);
  enginePushes("voip/roomInviteTimeOut", { roomId: "9" });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(isClosed()).toBe(false);
  resolve({ code: 0 });
  await entered;
  expect(isClosed()).toBe(true);
});

// The refusal starts a new countdown of full length, so the window is still there right after it
// and closes 45 seconds later.
test("if entering is refused, the notice stays without sound until its time is over", async () => {
  vi.mocked(enterMeeting).mockResolvedValue({ code: 1 });
  await begin();
  await notice.enter(true);
  expect([isRinging, isClosed()]).toEqual([false, false]);
  await vi.advanceTimersByTimeAsync(45_000);
  expect(isClosed()).toBe(true);
});

// The engine's answer is just logged on failure; the person has decided, so the window closes in
// both cases.
test.each([
  ["is heard", 0],
  ["fails", 1],
])("declining closes the notice, also when that %s", async (_, code) => {
  engineAnswers({ "voip/rejectEnterVoipRoom": { code } });
  await begin();
  await notice.decline();
  expect(rejections()).toEqual([["voip/rejectEnterVoipRoom", { reason: 1, roomId: "9" }]]);
  expect([isRinging, isClosed()]).toEqual([false, true]);
});

test("a meeting that ended before its notice was there does not go on ringing", async () => {
  engineAnswers({ "voip/getCurrentRoom": { code: 1 } });
  await begin();
  expect([isRinging, isClosed()]).toEqual([false, true]);
});

/**
 * The push names the changed meetings without their status, so the detail mock has to be set
 * before it is sent.
 */
const changed = (meetingStatus: MeetingStatus, meetingId = "830001") => {
  vi.mocked(getMeetingDetail).mockResolvedValue({ meetingStatus } as never);
  enginePushes("meeting/update", { meetingIdList: [meetingId] });
};

// Each row gives an event, the time that passes after it and whether the window was closed by
// then. The pairs 44,900 and 45,000, and 700 and 800, mark both sides of the ringing time and of
// the delay for the final tone.
test.each<[string, (() => void) | undefined, number, boolean]>([
  ["nobody answers", undefined, 44_900, false],
  ["nobody answers for too long", undefined, 45_000, true],
  ["the room closes", () => enginePushes("voip/roomClearWithId", { roomId: "9" }), 700, false],
  ["the tone of that has ended", () => enginePushes("voip/roomClearWithId", { roomId: "9" }), 800, true],
  ["they have entered elsewhere", () => enginePushes("voip/roomHasHandle", { roomId: "9" }), 800, true],
  ["the time is up", () => enginePushes("voip/roomInviteTimeOut"), 0, true],
  ["another meeting's room closes", () => enginePushes("voip/roomClearWithId", { roomId: "8" }), 1000, false],
  ["it is cancelled", () => changed(MeetingStatus.Quit), 0, true],
  ["somebody answers", () => changed(MeetingStatus.ReadyToProgress), 0, false],
  ["another one is cancelled", () => changed(MeetingStatus.Quit, "830002"), 0, false],
])("whether the notice closes when %s", async (_, happen, ms, closed) => {
  await begin();
  happen?.();
  // Needed even for 0 ms, because a meeting update closes the notice after an awaited request. No
  // rejection may be sent, since the person has not declined.
  await vi.advanceTimersByTimeAsync(ms);
  expect([isClosed(), rejections()]).toEqual([closed, []]);
});
