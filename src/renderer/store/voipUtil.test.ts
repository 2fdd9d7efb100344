import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { DataOf } from "../../bridge/native.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { type EngineAnswers, engineAnswers } from "../../bridge/testing/engineAnswers.ts";
import type { Sketch } from "../../bridge/testing/sketch.ts";
import { type AppContext, appHelper } from "../lib/appHelper.ts";
import { canCarryCalls } from "../lib/callMedia/ability.ts";
import { $permission } from "../lib/permission/permission.ts";
import { userPool } from "../lib/userPool.ts";
import { windowManager } from "../lib/windowManager.ts";
import { useMessage } from "./modules/Message.ts";
import { useUser } from "./modules/User.ts";
import { checkAndOpenMultiVoip, checkAndOpenVoip, checkAuthAndOpenMultiVoip } from "./voipUtil.ts";

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("../../bridge/pageHelpers.ts", async (actual) => ({
  ...(await actual<object>()),
  ipcInvoke: vi.fn(),
  ipcGetCurrentIsMainWin: async () => true,
}));
vi.mock("../lib/callMedia/ability.ts");
vi.useFakeTimers();

const [ME, ANN, BEN] = ["1", "2", "3"] as UserId[] as [UserId, UserId, UserId];
const $toast = vi.fn();
const opened = vi.spyOn(windowManager, "showVoipWin").mockResolvedValue(undefined);
const isOpened = vi.spyOn($permission, "isVoipPermissionOpened");
const checkPermission = vi.spyOn($permission, "checkPermission");
let answers: EngineAnswers;

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(canCarryCalls).mockReturnValue(true);
  setActivePinia(createPinia());
  appHelper.init({ $toast } as unknown as AppContext);
  useUser().currUserInfo.userId = ME;
  isOpened.mockResolvedValue(true);
  checkPermission.mockImplementation(async (_, callback) => callback({ code: 0 }));
  vi.spyOn(userPool, "getByUserId").mockImplementation(async (userId) =>
    userId === "none" ? undefined : ({ userId } as UserRecord),
  );
  vi.spyOn(useMessage(), "createConversation").mockImplementation(
    async ({ userIds }) => ({ conversationId: userIds.join("+") }) as unknown as ConversationRecord,
  );
  answers = {
    "voip/getCurrentRoom": { code: 1 },
    "meeting/checkMeetingStatus": { message: "" },
    "workbench/checkAgentUsersVisible": { data: { visible_list: [], invisible_list: [], invalid_list: [] } },
  };
  engineAnswers(answers);
});

/** Messages to the person, in this window or the main window. */
const told = () => [
  ...$toast.mock.calls.map(([{ tips }]) => tips),
  ...vi.mocked(ipcInvoke).mock.calls.map(([, dialog]) => (dialog as { param: { message: string } }).param.message),
];

const withoutCalls = () => vi.mocked(canCarryCalls).mockReturnValue(false);
const inCall = () => {
  answers["voip/getCurrentRoom"] = { roomType: 2 };
};
const inMeeting = () => {
  answers["meeting/checkMeetingStatus"] = { message: "周会" };
};
const NOBODY = "不存在该用户，无法发起音视频通话";

test.each([
  ["nobody", () => {}, { novid: true }, NOBODY],
  ["somebody whose id is of an unknown kind", () => {}, { userId: ANN, type: 3 }, "暂不支持"],
  ["somebody in a browser that carries no call", withoutCalls, { userId: ANN, type: 1 }, "暂不支持"],
  [
    "where calls are off",
    () => isOpened.mockResolvedValue(false),
    { userId: ANN, type: 1 },
    "管理员未开启音视频通话功能",
  ],
  ["oneself in a call", inCall, { userId: ME, type: 1 }, "当前正在通话中"],
  ["somebody in a meeting", inMeeting, { userId: ANN, type: 2 }, "当前正在会议中"],
  ["oneself", () => {}, { userId: ME, type: 1 }, "无法对自己发起音视频通话"],
  ["somebody whom the engine does not know", () => {}, { userId: "none" as UserId, type: 1 }, NOBODY],
])("calling %s is refused with the reason", async (_, arrange, person, reason) => {
  arrange();
  await checkAndOpenVoip(person);
  expect(told()).toEqual([reason]);
  expect(opened).not.toHaveBeenCalled();
});

test("somebody who may not be called is not called, and the permission check has shown the reason", async () => {
  checkPermission.mockImplementation(async (_, callback) => callback({ code: 5 as never }));
  await checkAndOpenVoip({ userId: ANN, type: 1 });
  expect(told()).toEqual([]);
  expect(opened).not.toHaveBeenCalled();
});

test.each([
  [undefined, 2],
  [0, 2],
  ["0", 2],
  [false, 2],
  [1, 1],
  ["1", 1],
  [true, 1],
])("a call with the video flag %j is of kind %i once its chat is known", async (isVideo, meetingType) => {
  const called = checkAndOpenVoip({ userId: ANN, type: 1, isVideo });
  await vi.advanceTimersByTimeAsync(499);
  expect(opened).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await called;
  expect(opened.mock.calls).toEqual([[{ meetingType, convId: "2+1" }]]);
});

test("several people are called at once from the chat with the first one", async () => {
  await checkAuthAndOpenMultiVoip(1, [ME, ANN, BEN]);
  expect(opened.mock.calls).toEqual([[{ meetingType: 1, convId: "2+1", userIds: [ANN, BEN, ME], isMulti: true }]]);
});

test("a list without other people calls nobody and shows no message", async () => {
  await checkAuthAndOpenMultiVoip(1, [ME]);
  expect([...told(), ...opened.mock.calls]).toEqual([]);
});

const people = [
  { user_id: "ann", vid: ANN },
  { user_id: "ben", vid: BEN },
];
const visible = (lists: Sketch<DataOf<"workbench/checkAgentUsersVisible">>) => () => {
  answers["workbench/checkAgentUsersVisible"] = { data: { invisible_list: [], invalid_list: [], ...lists } };
};

test.each([
  ["all have the application", () => {}, 1, []],
  ["one does not have it", visible({ invisible_list: ["ben"] }), 0, []],
  ["one does not exist", visible({ invalid_list: ["ben"] }), 0, []],
  ["calls are off", () => isOpened.mockResolvedValue(false), 0, ["管理员未开启音视频通话功能"]],
  ["somebody is in a call", inCall, 0, ["当前正在通话中"]],
  ["the browser carries no call", withoutCalls, 0, ["暂不支持"]],
  [
    "the engine does not know",
    () => {
      answers["workbench/checkAgentUsersVisible"] = { code: 1 };
    },
    0,
    ["网络连接错误，请检查网络"],
  ],
])("a call by an application to several people, when %s", async (_, arrange, calls, reasons) => {
  arrange();
  await checkAndOpenMultiVoip(people, "7", 0);
  expect(opened).toHaveBeenCalledTimes(calls);
  expect(told()).toEqual(reasons);
});
