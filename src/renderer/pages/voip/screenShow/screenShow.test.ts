/*
 * Checks how presenting a screen changes the call state, the window size and the commands sent to
 * the engine. Each test runs useScreenShow on a new call state inside its own effect scope, while
 * both bridge modules are mocked. Replies come from the shared answers object, which a test
 * changes before the step that asks for them, and enginePushes plays the engine's news. The
 * helpers asked and size then read back what the mocks have recorded.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcCall, ipcInvoke, ipcSend } from "../../../../bridge/pageHelpers.ts";
import { type EngineAnswers, engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../../bridge/testing/enginePushes.ts";
import { DeviceError } from "../../../../common/codes/call.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { createCallState } from "../callState.ts";
import type { CallCore } from "../useCall.ts";
import { useScreenShow } from "./useScreenShow.ts";

// Vitest hoists these calls above the imports, so useScreenShow already gets the mocked bridge
// when it is loaded.
vi.mock("../../../../bridge/pageHelpers.ts");
vi.mock("../../../../bridge/ipcBridge.ts");

const [ME, ANN] = ["1", "2"] as [UserId, UserId];
const $toast = vi.fn();
appHelper.init({ $toast } as never);
/**
 * This stub leaves the call state alone, so documentShowVisible stays as a test has set it, even
 * after the document was "stopped".
 */
const documents = { stopDocumentShow: vi.fn(async () => {}) };

let scope: EffectScope;
let call: ReturnType<typeof createCallState>;
let screens: ReturnType<typeof useScreenShow>;
let answers: EngineAnswers;

const camera = (isOpen: boolean) => ({ memberList: [{ userId: ME, isOpenVideo: isOpen }] });
const asked = () => vi.mocked(request).mock.calls.map(([command, args]) => [command.replace("voip/", ""), args]);
/**
 * Reads the latest resize only. Without any resize it throws, which makes vi.waitFor try again
 * instead of passing too early.
 */
const size = () => {
  const sizes = vi.mocked(ipcInvoke).mock.calls.filter(([name]) => name === "invoke_set_bounds_on_mult_displays");
  const { width, height } = sizes.at(-1)![1] as { width: number; height: number };
  return `${width} x ${height}`;
};

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal("screen", { availWidth: 1920, availHeight: 1080 });
  // Wider than the panel's 174, so growing the window is not held up unless a test narrows it.
  vi.stubGlobal("innerWidth", 540);
  setActivePinia(createPinia());
  // By default nobody presents: code 1 for both questions leads giveUp to its general message. The
  // person's own camera is on.
  answers = {
    "voip/getDesktopSharer": { code: 1 },
    "voip/getDocShareInfo": { code: 1 },
    "voip/getCurrentRoom": camera(true),
  };
  engineAnswers(answers);
  vi.mocked(ipcCall).mockResolvedValue({ getDisplayMatching: { workArea: { y: 0 } } } as never);
  call = createCallState();
  Object.assign(call, { meetingType: 1, roomId: "9", plist: [{ userId: ME }, { userId: ANN, name: "安" }] });
  // The composable registers a watcher, which needs a scope to end with; stopping the scope after
  // each test ends it.
  scope = effectScope();
  screens = scope.run(() => useScreenShow({ call, myId: ME } as CallCore, documents))!;
});
afterEach(() => scope.stop());

const nothingShown = {
  isShareDesktop: false,
  screenShowVisible: false,
  screenMiniShowVisible: false,
  buttonViewVisible: true,
};

test("sharing the screen replaces the camera, and ending it opens the camera again", async () => {
  await screens.screenShowBtn();
  expect(call).toMatchObject({ screenMiniShowVisible: true, buttonViewVisible: false });
  expect(size()).toBe("174 x 143");
  screens.maxScreenMiniShow();
  expect(call).toMatchObject({ screenShowVisible: true, screenShowType: "screen", screenMiniShowVisible: false });
  await screens.stopScreenShow();
  expect(call).toMatchObject(nothingShown);
  expect(size()).toBe("360 x 640");
  // The order matters: the camera closes only after the capture has begun, and opens again only
  // after the capture has ended. The last command is sent because getCurrentRoom reported an open
  // camera, which set openScreenAndChangeVideo.
  expect(asked()).toEqual([
    ["startShareDesktop", { appName: "" }],
    ["captureScreen", { drawMouse: true, end: false }],
    ["getCurrentRoom", { roomId: "9" }],
    ["openVideo", { isScreenShare: true, isEnd: true }],
    ["endShareDesktop", undefined],
    ["captureScreen", { drawMouse: true, end: true }],
    ["openVideo", { isEnd: false }],
  ]);
});

test("the button that ends the call appears only when the window is no longer as small as the panel", async () => {
  const titleBars = () =>
    vi.mocked(ipcSend).mock.calls.flatMap(([name, config]) => (name === "setTopBarWithConfig" ? [config] : []));
  // The listeners land on a private EventTarget, so the test decides when a resize is heard.
  const window = new EventTarget();
  vi.stubGlobal("addEventListener", window.addEventListener.bind(window));
  await screens.screenShowBtn();
  vi.stubGlobal("innerWidth", 174);
  screens.maxScreenMiniShow();
  // Gives a title bar that comes too early 100 ms of real time to be recorded. The last
  // configuration must still be the hidden one from screenMiniShow.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(titleBars().at(-1)).toMatchObject({ showTopBar: false });
  vi.stubGlobal("innerWidth", 1300);
  window.dispatchEvent(new Event("resize"));
  await vi.waitFor(() => expect(titleBars().at(-1)).toMatchObject({ showTopBar: true, showMiniBtn: true }));
});

// With the camera closed, startShareDesktop returns before it sets openScreenAndChangeVideo, so
// letGo has nothing to reopen and openVideo is sent neither way.
test("a camera that was closed stays closed", async () => {
  answers["voip/getCurrentRoom"] = camera(false);
  await screens.screenShowBtn();
  await screens.stopScreenShow();
  expect(asked().filter(([command]) => command === "openVideo")).toEqual([]);
});

test("stopping before the engine has answered shares nothing", async () => {
  // The start is deliberately not awaited. Stopping restores the layout at once, but its commands
  // wait in the queue until the whole start has run, so the capture and the closed camera are both
  // undone at the end.
  const starting = screens.screenShowBtn();
  await Promise.all([starting, screens.stopScreenShow()]);
  expect(asked().slice(-2)).toEqual([
    ["captureScreen", { drawMouse: true, end: true }],
    ["openVideo", { isEnd: false }],
  ]);
  expect(call).toMatchObject(nothingShown);
});

// Each row overrides some default answers and names the expected message. In the first two the
// start itself fails and giveUp finds a presenter; in the last two the start succeeds, the capture
// fails, and the failure code picks the text.
test.each<[string, EngineAnswers, string]>([
  [
    "somebody else presents a screen",
    { "voip/startShareDesktop": { code: 1 }, "voip/getDesktopSharer": { data: { userId: ANN } } },
    "安正在演示中",
  ],
  [
    "somebody else presents a document",
    { "voip/startShareDesktop": { code: 1 }, "voip/getDocShareInfo": { data: { shareUserId: ANN } } },
    "安正在演示中",
  ],
  ["the screen cannot be had", { "voip/captureScreen": { code: 1 } }, "屏幕演示失败，请重试"],
  ["the person has chosen none", { "voip/captureScreen": { code: DeviceError.kNoScreenGiven } }, "屏幕演示未开始"],
])("when %s, the screen is not shown as shared", async (_, refusals, text) => {
  Object.assign(answers, refusals);
  await screens.screenShowBtn();
  expect(call).toMatchObject(nothingShown);
  expect($toast).toHaveBeenCalledWith({ tips: text });
});

test("sharing the screen ends one's own document, and is refused while somebody else presents", async () => {
  Object.assign(call, { documentShowVisible: true, shareUserId: ANN });
  await screens.screenShowBtn();
  expect($toast).toHaveBeenCalledWith({ tips: "安正在演示中" });
  expect(asked()).toEqual([]);
  // The same visible document now counts as one's own, so it is stopped and the panel opens
  // instead of a refusal.
  call.isDocShareInitiate = true;
  await screens.screenShowBtn();
  expect(documents.stopDocumentShow).toHaveBeenCalledOnce();
  expect(call.screenMiniShowVisible).toBe(true);
});

// The push handler looks at isDocShareInitiate alone and calls stopDocumentShow synchronously, so
// no waiting is needed here.
test("somebody else's screen cancels one's own document that is still being converted", () => {
  Object.assign(call, { documentShowVisible: true, isDocShareInitiate: true });
  enginePushes("voip/shareDesktopStart", { userId: ANN });
  expect(documents.stopDocumentShow).toHaveBeenCalledOnce();
});

test.each([
  [1, "360 x 640"],
  [2, "360 x 642"],
  [3, "540 x 650"],
  [4, "540 x 650"],
])(
  "after somebody else's screen, the window of a call of kind %i has its size again",
  async (meetingType, expected) => {
    // The kind has to be set before the push ends the screen, because the size to return to is
    // worked out from the call at that moment.
    call.meetingType = meetingType as never;
    enginePushes("voip/shareDesktopStart", { userId: ANN });
    expect(call).toMatchObject({ screenShowVisible: true, screenShowType: "window", shareUserId: ANN });
    enginePushes("voip/shareDesktopEnd");
    // The state changes at once, but the resize follows asynchronously; until then size still
    // reports an earlier one.
    await vi.waitFor(() => expect(size()).toBe(expected));
    expect(call).toMatchObject({ ...nothingShown, shareUserId: "" });
  },
);
