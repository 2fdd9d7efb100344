/*
 * Tests what surrounds a call: its title, its buttons, the choosing of further people and the
 * reaction to a lost network. The bridge and the window manager are mocked, so results are read
 * from recorded calls, and one show mock stands in for the dialogs of the whole file. Each case
 * builds its call from a fresh state and names only the fields that matter to it. The clock is
 * fake, which lets the network cases pass through minutes at once.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { effectScope } from "vue";
import type { CallbackObject } from "../../../bridge/callSpec.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcFunctionWarp } from "../../../bridge/pageHelpers.ts";
import type { PickedRecord } from "../../../bridge/selectors.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { useUser } from "../../store/modules/User.ts";
import { closePicker, onAddMember, onMemberPickerSubmit } from "./addingPeople.ts";
import { type CallState, createCallState } from "./callState.ts";
import { controlButtons } from "./controlButtons.ts";
import { watchNetwork } from "./networkWatch.ts";
import { titleStrip } from "./titleStrip.ts";

// Vitest hoists these calls above the imports, so the modules under test receive the mocked
// versions as well.
vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../lib/windowManager.ts");

const show = vi.fn();
// Done once for the file, with nothing but a dialog in the context. Code under test that needs
// more of the context would fail here.
appHelper.init({ $dialog: { show } } as never);

/**
 * The fields of the case are applied last and win over the fixed time, which is the "05:21" in the
 * expected titles.
 */
const callWith = (fields: Partial<CallState>): CallState =>
  Object.assign(createCallState(), { timeStr: "05:21" }, fields);

beforeEach(() => {
  // Needed because the tests below read the first call of show and exact numbers of calls, which
  // earlier cases would distort.
  vi.clearAllMocks();
  vi.useFakeTimers();
  engineAnswers({});
});
afterEach(() => {
  vi.useRealTimers();
});

// toBe keeps undefined and "" apart: the first case expects no title, the second an empty one. The
// last case shows that the small panel has no title even while a screen is presented.
test.each<[string, Partial<CallState>, string | undefined]>([
  ["a voice call between two", { meetingType: 2, roomStatus: true }, undefined],
  ["a video call between two that rings", { meetingType: 1 }, ""],
  ["a group that rings", { meetingType: 4 }, "正在呼叫"],
  ["a group that talks", { meetingType: 3, roomStatus: true }, "05:21"],
  ["one's own screen", { screenShowVisible: true }, "正在演示-屏幕 05:21"],
  ["another's screen", { screenShowVisible: true, screenShowType: "window" }, "陈志远正在演示-Kelvo 05:21"],
  [
    "one's own document",
    { documentShowVisible: true, isDocShareInitiate: true, docShareFileName: "a.pdf" },
    "正在演示-a.pdf 05:21",
  ],
  ["another's document", { documentShowVisible: true, docShareFileName: "a.pdf" }, "陈志远正在演示-a.pdf 05:21"],
  ["the small panel", { screenMiniShowVisible: true, screenShowVisible: true }, undefined],
])("the title of a call with %s", (_, fields, title) => {
  expect(titleStrip(callWith(fields), "陈志远")).toBe(title);
});

/** Disabled buttons are in brackets. */
test.each<[string, Partial<CallState>, string]>([
  ["a video call that rings", { meetingType: 1 }, "(屏幕演示) (文档演示) 添加成员 转语音通话 关闭麦克风 关闭音量 挂断"],
  [
    "a voice call",
    { meetingType: 2, roomStatus: true, audio: false },
    "屏幕演示 文档演示 添加成员 打开麦克风 关闭音量 挂断",
  ],
  [
    "a group without one's camera",
    { meetingType: 4, roomStatus: true, speaker: false },
    "屏幕演示 文档演示 添加成员 打开视频 关闭麦克风 打开音量 挂断",
  ],
  [
    "a group with it",
    { meetingType: 3, roomStatus: true, isVideoOpen: true, screenShowVisible: true },
    "(屏幕演示) 文档演示 添加成员 关闭视频 关闭麦克风 关闭音量 挂断",
  ],
  [
    "people from elsewhere",
    { meetingType: 2, roomStatus: true, hasMvUser: true, hasOutUser: true },
    "(屏幕演示) (文档演示) (添加成员) 关闭麦克风 关闭音量 挂断",
  ],
])("the buttons of a call with %s", (_, fields, names) => {
  const buttons = controlButtons(callWith(fields));
  // Joining the names into one text checks order, presence and disabled state together.
  expect(buttons.map(({ name, isDisabled }) => (isDisabled ? `(${name})` : name)).join(" ")).toBe(names);
});

/**
 * Ids count from "1", so a longer list contains the people of a shorter one. With people(2) in the
 * call, choosing people(4) leaves "3" and "4" to invite.
 */
const people = (count: number, fields: object = {}) =>
  Array.from({ length: count }, (_, at) => ({ userId: String(at + 1), name: "", ...fields }) as PickedRecord);

// Either an objection is shown or a request is sent, never both. When nobody new was chosen,
// neither happens.
test.each<[string, PickedRecord[], string | undefined, string[] | undefined]>([
  ["colleagues", people(4), undefined, ["3", "4"]],
  ["nobody new", people(2), undefined, undefined],
  ["17 people", people(17), "最多支持16人同时通话", undefined],
  [
    "a customer from elsewhere",
    people(3, { isExternal: true, userType: 4 }),
    "暂不支持和Mivora联系人发起多人语音/视频通话",
    undefined,
  ],
])("choosing %s for a call", async (_, picked, objection, invited) => {
  const call = callWith({ roomId: "9", plist: people(2) as never });
  await onMemberPickerSubmit(call, picked);
  // If no dialog was shown, the optional chain gives undefined, which is what the cases without an
  // objection expect.
  expect(show.mock.calls[0]?.[0].message).toBe(objection);
  expect(vi.mocked(request).mock.calls).toEqual(
    invited ? [["voip/voipAddMember", { userIds: invited, roomId: "9" }]] : [],
  );
});

test("a call that ends closes its own window for choosing people, and no other", async () => {
  const chosen = vi.mocked(ipcFunctionWarp as (callback: (answer: object) => void) => CallbackObject);
  // The mock hands back a callback object and records the function it was given, which the test
  // later calls in place of the picker.
  chosen.mockReturnValue({ name: "ipc_callback_1", type: "IPC_FUNCTION_TYPE" } as CallbackObject);
  const call = callWith({});
  // No picker has been opened for this call yet, so nothing may be closed.
  closePicker(call);
  expect(windowManager.closeWinWithType).not.toHaveBeenCalled();
  await onAddMember(call);
  closePicker(call);
  expect(windowManager.closeWinWithType).toHaveBeenCalledOnce();
  // The picker's answer, here without a choice, ends its turn. Closing once more must leave the
  // count at one.
  chosen.mock.lastCall![0]({ data: null });
  closePicker(call);
  expect(windowManager.closeWinWithType).toHaveBeenCalledOnce();
});

// The call counts as weak after 5 seconds and is given up 20 seconds later, at 25. So 4 seconds
// change nothing, 10 set the flag and 26 also bring the question. In the last case giveUp keeps
// postponing itself by 20 seconds.
test.each([
  { seconds: 4, isLost: true, isWeak: false, isAsked: 0 },
  { seconds: 10, isLost: true, isWeak: true, isAsked: 0 },
  { seconds: 26, isLost: true, isWeak: true, isAsked: 1 },
  { seconds: 300, isLost: false, isWeak: true, isAsked: 0 }, // the call goes on without the network
])("a call after $seconds seconds without a network, organisation out of reach: $isLost", async (given) => {
  // A new target for each case stands in for the window's events, so listeners of one case cannot
  // hear those of another.
  const target = new EventTarget();
  vi.stubGlobal("addEventListener", target.addEventListener.bind(target));
  vi.stubGlobal("removeEventListener", target.removeEventListener.bind(target));
  setActivePinia(createPinia());
  useUser().UPDATE_NET_UNAVAILABLE(given.isLost);
  const call = callWith({});
  const end = vi.fn();
  const page = effectScope();
  page.run(() => watchNetwork(call, end));
  // The dialog stays unanswered, so end is not reached and only the return of the network can
  // settle the matter.
  show.mockReturnValue(new Promise(() => {}));
  target.dispatchEvent(new Event("offline"));
  await vi.advanceTimersByTimeAsync(given.seconds * 1000);
  expect([call.offlineFlag, show.mock.calls.length]).toEqual([given.isWeak, given.isAsked]);
  target.dispatchEvent(new Event("online"));
  // A whole minute shows that no postponed step survived the return of the network.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([call.offlineFlag, show.mock.calls.length]).toEqual([false, given.isAsked]);
  // The fourth argument of show is the abort signal. In cases without a question the loop has
  // nothing to check.
  for (const [, , , signal] of show.mock.calls) expect(signal.aborted).toBe(true);

  // Now the dialog is answered at once, so after 25 seconds the call ends, though only where the
  // organisation is out of reach.
  show.mockResolvedValue({ index: 0 });
  target.dispatchEvent(new Event("offline"));
  await vi.advanceTimersByTimeAsync(26_000);
  expect(end).toHaveBeenCalledTimes(Number(given.isLost));
  // Disposes of the scope, which drops the pending step and removes both listeners.
  page.stop();
});
