import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope } from "vue";
import type { RemoteCalling, RemoteInvitation } from "../../../bridge/callWindows.ts";
import type { VoipMember } from "../../../bridge/commands/calls.ts";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import {
  ipcCloseCurrentWindow,
  ipcGetCurrentWinId,
  ipcGetGlobalAttr,
  ipcInvokeCurrentWindow,
  ipcOn,
  ipcSend,
  ipcSetGlobalAttr,
} from "../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { MemberChange } from "../../../bridge/pushes.ts";
import { type EngineAnswer, type EngineAnswers, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../bridge/testing/enginePushes.ts";
import type { Sketch } from "../../../bridge/testing/sketch.ts";
import type { WindowMessages } from "../../../bridge/windowMessages.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { useCalling } from "./useCalling.ts";
import { useInvitation } from "./useInvitation.ts";
import { useSession } from "./useSession.ts";

const opened = vi.hoisted((): [string, object][] => []);
const failing = vi.hoisted(() => ({ windows: false }));
vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../components/call/sounds.ts", () => ({ playVoipSound: vi.fn(), VoipSound: {} }));
vi.mock("../../lib/callMedia/callMedia.ts", () => ({ holdCallMedia: () => () => {} }));
vi.mock("../../lib/log.ts");
vi.mock("../../lib/windowManager.ts", () => ({
  windowManager: new Proxy(
    {},
    {
      get: (_, name: string) => async (params: object) => {
        if (failing.windows) throw new Error("no window");
        opened.push([name, params]);
      },
    },
  ),
}));

const [ME, ANN] = ["1", "2"] as [UserId, UserId];
const ann = { userId: ANN, name: "Ann" } as UserRecord;
const conversation = { conversationId: "S:1_2", memberList: [{ userId: ME }, { userId: ANN }] } as ConversationRecord;
const $toast = vi.fn();
appHelper.init({ $toast } as never);

const change = (
  eventType: MemberChange["eventType"],
  status: VoipMember["status"] = 2,
  { roomId = "9", asText = true } = {},
) => {
  const data: Sketch<MemberChange> = {
    roomId,
    eventType,
    memberList: [
      { userId: ME, status: 2 },
      { userId: ANN, status },
    ],
  };
  enginePushes("voip/memberChange", { code: 0, data: asText ? JSON.stringify(data) : data });
};
/** Sends a message as the host or another window would. */
const tell = <Name extends keyof WindowMessages>(name: Name, ...args: WindowMessages[Name]) => {
  for (const [heard, hear] of vi.mocked(ipcOn).mock.calls)
    if (heard === name) (hear as (...args: unknown[]) => void)(...args);
};

let answers: EngineAnswers;
let shared: unknown;
let page: EffectScope;
const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/** The commands sent to the engine, in a short form. */
const asked = () =>
  vi
    .mocked(request)
    .mock.calls.map(([name, args]) => [name.replace("voip/", ""), ...Object.values(args ?? {})].join(" "));
const tips = () =>
  vi.mocked(ipcSend).mock.calls.flatMap(([name, isShown]) => (name === "showRemoteTip" ? [isShown] : []));
const isClosed = () => vi.mocked(ipcCloseCurrentWindow).mock.calls.length > 0;

const LEFT = ["openAudio true", "closeVoipRoom 9  1"];

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: ME, name: "我" });
  userPool.set(ann);
  opened.length = 0;
  failing.windows = false;
  page = effectScope();
  answers = { "voip/createVoipRoom": { roomId: "9", roomType: 5 }, "voip/enterVoipRoom": { roomType: 5 } };
  engineAnswers(answers);
  vi.mocked(ipcSetGlobalAttr).mockImplementation(async (_, value) => {
    shared = value;
  });
  vi.mocked(ipcGetGlobalAttr).mockImplementation(async () => shared as never);
});
afterEach(() => {
  page.stop();
  vi.useRealTimers();
});

type Calling = ReturnType<typeof useCalling>;
const openDialog = (params: Partial<RemoteCalling>): Calling =>
  page.run(() => useCalling({ currUserInfo: ann, currentConversation: conversation, ...params } as RemoteCalling))!;
const openSession = (type: 2 | 3, letGo: () => unknown = () => {}) =>
  page.run(() => useSession({ type, roomId: "9", userName: "Ann", userInfo: ann }, async () => void (await letGo())))!;

test.each<[string, 1 | 2 | 3, (dialog: Calling) => unknown, { asks: string[]; opens: string[]; says?: string }]>([
  ["asking to control, accepted", 2, () => change(5), { asks: [], opens: ["showRemoteWin"] }],
  [
    "the same, told twice",
    2,
    () => [change(5), change(5, 2, { asText: false })],
    { asks: [], opens: ["showRemoteWin"] },
  ],
  [
    "inviting, accepted",
    3,
    () => change(5),
    { asks: ["captureScreen false false"], opens: ["showRemoteInviteBarWin"] },
  ],
  ["accepting a request", 1, () => {}, { asks: ["captureScreen false false"], opens: ["showRemoteInviteBarWin"] }],
  ["declined", 2, () => change(5, 3), { asks: LEFT, opens: [] }],
  ["the room is closed", 3, () => change(2), { asks: LEFT, opens: [] }],
  [
    "news of another room",
    2,
    () => [change(2, 3, { roomId: "7" }), change(5, 3, { roomId: "7" })],
    { asks: [], opens: [] },
  ],
  ["a text that nobody can read", 2, () => enginePushes("voip/memberChange", { data: "{" }), { asks: [], opens: [] }],
  [
    "given up, by button and title bar",
    2,
    (dialog) => [dialog.cancel(), tell("onWinClose")],
    { asks: LEFT, opens: [] },
  ],
])("the dialog of an outgoing request: %s", async (_, type, act, { asks, opens }) => {
  const dialog = openDialog({ type, roomId: "9", roomType: 5, userName: "Ann" });
  if (type !== 1) {
    await wait();
    expect(asked()).toEqual([`createVoipRoom S:1_2 1,2 ${type} 0`]);
    expect(shared).toBe("9");
    vi.mocked(request).mockClear();
  }
  act(dialog);
  await wait(1000);
  expect(asked()).toEqual(asks);
  expect(opened.map(([name]) => name)).toEqual(opens);
  if (opens.length > 0) expect(opened[0]![1]).toMatchObject({ roomId: "9", userName: "Ann", userInfo: ann });
  expect(tips()).toEqual(opens.length > 0 ? [true] : asks.length > 0 ? [false] : []);
  expect(isClosed()).toBe(asks.length + opens.length > 0);
});

test("cancelling a request before its room exists leaves nobody ringing", async () => {
  const { promise, resolve } = Promise.withResolvers<EngineAnswer<"voip/createVoipRoom">>();
  answers["voip/createVoipRoom"] = promise;
  const dialog = openDialog({ type: 2 });
  await wait();
  dialog.cancel();
  await wait();
  expect(isClosed()).toBe(false);
  resolve({ roomId: "9", roomType: 5 });
  await wait();
  expect(asked().slice(1)).toEqual(LEFT);
  expect(isClosed()).toBe(true);
});

test("a dialog that fails while it rings says so and can be closed at once", async () => {
  vi.mocked(ipcGetCurrentWinId).mockRejectedValueOnce(new Error("broken"));
  openDialog({ type: 2 });
  await wait();
  expect($toast.mock.calls).toEqual([[{ tips: "呼叫失败" }]]);
  tell("onWinClose");
  await wait();
  expect(isClosed()).toBe(true);
});

test.each<[string, EngineAnswers, 2 | 3, string, number]>([
  ["nobody can be rung", { "voip/createVoipRoom": { code: 34 } }, 2, "其他终端已在通话中", 2000],
  ["the screen cannot be had", { "voip/captureScreen": { code: 1 } }, 3, "无法获取屏幕画面，远程协助已结束", 3200],
])("when %s, the dialog says so and closes once that is read", async (_, refusal, type, text, shownForMs) => {
  Object.assign(answers, refusal);
  openDialog({ type });
  await wait();
  if (type === 3) change(5);
  await wait(shownForMs - 1);
  expect($toast.mock.calls).toEqual([[{ tips: text }]]);
  expect(isClosed()).toBe(false);
  await wait(1);
  expect(isClosed()).toBe(true);
  expect(opened).toEqual([]);
});

type Request = ReturnType<typeof useInvitation>;
function receive(card = page): Request {
  const room = { roomId: "9", roomType: 5 };
  const invitation = { roomData: room, currentRoomInfo: room, initiator: ann, currentConversation: conversation };
  return card.run(() => useInvitation(invitation as unknown as RemoteInvitation))!;
}

test.each<[string, (request: Request) => unknown, number, string[], string[]]>([
  ["accepted", (request) => request.accept(), 0, ["enterVoipRoom false 64 false 9"], ["showRemoteCallingWin"]],
  ["declined", (request) => request.decline(), 800, ["rejectEnterVoipRoom 1 9", "closeVoipRoom 9  1"], []],
  [
    "pressed twice",
    (request) => [request.decline(), request.accept()],
    800,
    ["rejectEnterVoipRoom 1 9", "closeVoipRoom 9  1"],
    [],
  ],
  ["left alone", () => {}, 65_000, [], []],
  ["taken back", () => enginePushes("voip/roomClearWithId", { roomId: "9" }), 800, [], []],
  ["answered on another device", () => enginePushes("voip/roomHasHandle", { roomId: "9" }), 800, [], []],
  ["out of time", () => enginePushes("voip/roomInviteTimeOut"), 0, [], []],
])("an incoming request that is %s", async (_, act, ms, asks, opens) => {
  const shown = receive();
  enginePushes("voip/roomClearWithId", { roomId: "8" });
  if (ms > 0) {
    act(shown);
    await wait(ms - 1);
    expect(isClosed()).toBe(false);
    await wait(1);
  } else {
    act(shown);
    await wait();
  }
  expect(asked()).toEqual(["getCurrentRoom 9", ...asks]);
  expect(opened.map(([name]) => name)).toEqual(opens);
  expect(isClosed()).toBe(true);
  // A call at the same time keeps its microphone, and another session keeps its windows.
  expect(tips()).toEqual([]);
});

test.each([
  ["the question whether it still rings", "voip/getCurrentRoom", () => {}],
  ["its refusal", "voip/rejectEnterVoipRoom", (request: Request) => request.decline()],
] as const)("a request does not go because %s ends late for the one before it", async (_, command, act) => {
  const late = Promise.withResolvers<{ code: number }>();
  answers[command] = late.promise;
  const former = effectScope();
  act(receive(former));
  await wait();
  former.stop();
  answers["voip/getCurrentRoom"] = { code: 0 };
  receive();
  late.resolve({ code: command === "voip/getCurrentRoom" ? 1 : 0 });
  await wait(1000);
  expect([isClosed(), vi.mocked(ipcInvokeCurrentWindow).mock.calls]).toEqual([false, []]);
});

test("a request that was taken back before its window was there goes at once", async () => {
  answers["voip/getCurrentRoom"] = { code: 1 };
  receive();
  await wait();
  expect(isClosed()).toBe(true);
});

test.each<[string, () => unknown]>([
  ["the key", () => tell("CloseRemote")],
  ["the banner, or another window", () => tell("showRemoteTip", false)],
  ["the title bar or the desktop", () => tell("onWinClose")],
  ["the other side", () => change(2)],
  ["all of them at once", () => [tell("CloseRemote"), tell("showRemoteTip", false), change(2)]],
])("a session is ended once by %s, after all held keys were released", async (_, act) => {
  const letGo = vi.fn(() => void request("voip/captureScreen", { drawMouse: false, end: true }));
  openSession(3, letGo);
  tell("showRemoteTip", true);
  change(2, 3, { roomId: "7" });
  await wait(200);
  expect(asked()).toEqual(["getCurrentRoom 9", "pullVoipStream 3", "openAudio false", "mute true"]);
  vi.mocked(request).mockClear();
  act();
  await wait();
  expect(asked()).toEqual(["captureScreen false true", ...LEFT]);
  expect(isClosed()).toBe(true);
});

test("ending a session takes effect at once, although the microphone is still being opened", async () => {
  const { end } = openSession(3);
  await wait(200);
  answers["voip/openAudio"] = new Promise(() => {});
  vi.mocked(request).mockClear();
  end();
  await wait();
  expect(asked()).toEqual(LEFT);
});

test("a session ends at once although the screen cannot be released yet", async () => {
  const { end } = openSession(3, () => new Promise(() => {}));
  await wait(200);
  vi.mocked(request).mockClear();
  end();
  await wait(2000);
  expect(asked()).toEqual(LEFT);
  expect(isClosed()).toBe(true);
});

test("a session whose window cannot open is left again", async () => {
  failing.windows = true;
  const room = { roomId: "9", roomType: 5 };
  const invitation = { roomData: room, currentRoomInfo: room, initiator: ann, currentConversation: conversation };
  await page.run(() => useInvitation(invitation as unknown as RemoteInvitation))!.accept();
  expect(asked().at(-1)).toMatch(/^closeVoipRoom/);
  expect(isClosed()).toBe(true);

  vi.mocked(request).mockClear();
  openDialog({ type: 2 });
  await wait();
  change(5);
  await wait(2000);
  expect($toast.mock.calls).toEqual([[{ tips: "呼叫失败" }]]);
  expect(asked().slice(1)).toEqual(["closeVoipRoom 9 1", ...LEFT]);
});

test("a session that is over before its window has opened closes that at once", async () => {
  answers["voip/getCurrentRoom"] = { code: 1 };
  openSession(2);
  await wait();
  expect(asked()).toEqual(["getCurrentRoom 9", ...LEFT]);
  expect(isClosed()).toBe(true);
});
