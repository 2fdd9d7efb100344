/*
 * Tests the merging of members, the launch record and the way into a meeting, with a table of
 * answers in place of the engine. Each test starts with fresh `answers`; the entry cases alter
 * them, then compare the commands from `sent` and the calls of `$toast`.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import { request } from "../../../bridge/ipcBridge.ts";
import type { Meeting } from "../../../bridge/meetings.ts";
import { type EngineAnswers, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { type AppContext, appHelper } from "../../lib/appHelper.ts";
import { launchRecordOf } from "./launchRecord.ts";
import { enterMeeting, mergeMembers } from "./meetingUtils.ts";

// Vitest lifts these calls above the imports, so the modules under test already load the replaced
// bridge.
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../lib/permission/permission.ts", () => ({
  $permission: {
    ACTION: { meeting: 2 },
    // Calls back at once with code 0, so `mayMeet` gives true throughout these tests.
    checkPermission: (_: object, tell: (result: object) => void) => tell({ code: 0 }),
  },
}));

const $toast = vi.fn();
const member = (userId: string, more = {}) => ({
  userId,
  name: userId,
  status: 0,
  memberFlag: 1,
  isAttend: false,
  avatarLocalPath: "",
  ...more,
});
/**
 * Person 2 is both a member and in `mvIdList`, person 8 only in the latter, and person 3 has flag
 * 9, which shares a bit with `GONE`.
 */
const meeting = (more = {}) =>
  ({
    meetingId: "7",
    meetingStatus: 1,
    meetingType: 2,
    isOpenVideo: 1,
    silentMode: 2,
    reminderType: 0,
    creator: "1",
    members: [member("1"), member("2"), member("3", { memberFlag: 9 })],
    mvIdList: ["2", "8"],
    ...more,
  }) as unknown as Meeting;

let answers: EngineAnswers;
/**
 * Only the command names, in the order in which they were sent.
 */
const sent = () => vi.mocked(request).mock.calls.map(([command]) => command);

// Clearing the mocks keeps requests and toasts of one test from being counted in the next.
beforeEach(() => {
  vi.clearAllMocks();
  setActivePinia(createPinia());
  appHelper.init({ $toast } as unknown as AppContext);
  answers = { "meeting/checkMeetingStatus": { message: "" }, "meeting/detail": { data: meeting() } };
  engineAnswers(answers);
});

// Person 1 is the creator and 3 was removed. Person 2 would come twice but is listed once, and
// takes the name from the user record and `memberFlag` from the meeting.
test("members are listed once each, without the creator and removed people", () => {
  const users = { "2": { userId: "2", name: "Bo", unitName: "北" }, "8": { userId: "8", name: "Guest" } } as never;
  const { membersWithMv, members } = mergeMembers(meeting(), users);
  expect(membersWithMv.map(({ userId }) => userId)).toEqual(["2", "8"]);
  expect(members[1]).toMatchObject({ name: "Bo", unitName: "北", memberFlag: 1 });
});

// Status 100 and answer 9 lie beyond the ends of their lists. The creator stays in `userids`,
// unlike in `membersWithMv`.
test("the meeting's program gets names, and people without one are left out", () => {
  const unnamed = meeting({ meetingStatus: 100, members: [member("1", { status: 9 })] });
  const record = launchRecordOf(unnamed, { enter_type: 1, isOpenVideo: true });
  expect(record).toMatchObject({ enter_type: "EnterNew", open_video: true, userids: ["1"] });
  expect(record.conference_info.meeting_info).not.toHaveProperty("status");
  expect(record.conference_info.meeting_info.members[0]).not.toHaveProperty("status");
  expect(launchRecordOf(meeting(), { enter_type: 1, isOpenVideo: false }).open_video).toBe(false);
});

// Each row gives a title, the answers that differ, the commands expected after the status check,
// and the toast, if one is due.
test.each<[string, EngineAnswers, string[], string | undefined]>([
  ["a meeting that runs", {}, ["meeting/detail", "meeting/kelvo_startupmeetingapp"], undefined],
  ["while in another one", { "meeting/checkMeetingStatus": { message: "当前正在会议中" } }, [], "当前正在会议中"],
  [
    "one that they were removed from",
    { "meeting/kelvo_startupmeetingapp": { code: 1, data: "你已被移出会议" } },
    ["meeting/detail", "meeting/kelvo_startupmeetingapp"],
    "你已被移出会议",
  ],
  ["one that cannot be read", { "meeting/detail": { code: 1 } }, ["meeting/detail"], "更新会议详情失败"],
  ["one that is over", { "meeting/detail": { data: meeting({ meetingStatus: 3 }) } }, ["meeting/detail"], "会议已结束"],
])("entering a meeting %s, also by a double click", async (_, given, commands, said) => {
  // Changed in place, because `engineAnswers` was given this very object.
  Object.assign(answers, given);
  const options = { enter_type: 1, isOpenVideo: true };
  // The second call comes while the first is running and gets the same promise, so each command
  // and toast is expected only once.
  await Promise.all([enterMeeting("7", options), enterMeeting("7", options)]);
  expect(sent()).toEqual(["meeting/checkMeetingStatus", ...commands]);
  expect($toast.mock.calls).toEqual(said ? [[{ tips: said }]] : []);
});
