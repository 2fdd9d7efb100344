/*
 * Checks leaving a group, handing it over before leaving, and finding who may take it over. The
 * dialogs are played by a function that presses a button, and the engine by mocked answers, so
 * each test can compare the result with the commands that were sent and their order. Recorded
 * calls are cleared before each test, because the dialog function and the request mock are shared.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { DialogOptions } from "../../../bridge/dialog.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import type { Sketch } from "../../../bridge/testing/sketch.ts";
import { RoomFlag } from "../../../common/codes/conversation.ts";
import { findSuccessors, handOverAndLeave, leaveGroup } from "./leaving.ts";

vi.mock("../../../bridge/ipcBridge.ts");

/**
 * User 1 is the owner, by creatorId, and user 2 is an admin; the tests below rely on both.
 */
const group = {
  conversationId: "R:1",
  creatorId: "1",
  flag: 0,
  memberList: [{ userId: "1" }, { userId: "2", isAdmin: true }, { userId: "3" }],
} as ConversationRecord;
const bob = { userId: "2" as UserId, successorName: "Bob", groupName: "Lunch" };
/** Presses the last button of every dialog. */
const ask = vi.fn(async ({ buttons = [] }: DialogOptions) => ({ index: buttons.length - 1 }));
/**
 * The text of the latest dialog, or undefined if none was opened.
 */
const told = () => ask.mock.lastCall?.[0].message;
const REFUSED = { code: 5, message: "refused" };
/**
 * The commands in the order they were sent, without their common prefix.
 */
const sent = () => vi.mocked(request).mock.calls.map(([command]) => command.replace("conversation/", ""));

beforeEach(() => {
  ask.mockClear();
  vi.mocked(request).mockReset();
  engineAnswers({});
});

// The third value plays the dialog. Closing it gives no button index, and the group must not be
// left. With the flag set, pressing the last button does not lead to a command either.
test.each([
  ["agrees", group, ask, true, ["exitGroupConversation"]],
  ["closes the question", group, async () => ({ close: true }) as const, false, []],
  ["must not leave", { ...group, flag: RoomFlag.fMaskRobiddenQuitRoom }, ask, false, []],
])("leaving a group: somebody who %s", async (_, conversation, answer, expected, commands) => {
  expect(await leaveGroup(conversation, "Lunch", answer)).toBe(expected);
  expect(sent()).toEqual(commands);
});

// Ownership is handed over first. If that is refused, no exit command may follow; if only the exit
// is refused, both commands have been sent.
test.each([
  ["everything works", {}, true, ["changeConversationMaster", "exitGroupConversation"]],
  [
    "the new owner is refused",
    { "conversation/changeConversationMaster": REFUSED },
    false,
    ["changeConversationMaster"],
  ],
  [
    "leaving is refused",
    { "conversation/exitGroupConversation": REFUSED },
    false,
    ["changeConversationMaster", "exitGroupConversation"],
  ],
])("when the owner leaves, %s", async (_, answers, expected, commands) => {
  // Replaces the empty answers that were set before the test.
  engineAnswers(answers);
  const reload = vi.fn();
  expect(await handOverAndLeave(group, bob, { ask, reload })).toBe(expected);
  expect(sent()).toEqual(commands);
  // A failure at either step reloads once and shows the engine's message; success does neither.
  expect(reload).toHaveBeenCalledTimes(expected ? 0 : 1);
  expect(told() === "refused").toBe(!expected);
});

test("colleagues except for the owner can become the next owner", async () => {
  // User 1 owns the group, 3 has a corpany and 4 has a userType, so only 2 is a plain colleague.
  const users: Sketch<UserRecord>[] = [
    { userId: "1" },
    { userId: "2", name: "Bob" },
    { userId: "3", corpany: {} },
    { userId: "4", userType: 7 },
  ];
  engineAnswers({ "profile/getGroupMembersDisplayInfo": { data: { users } } });
  const successors = await findSuccessors(group, { isEnglishNameFirst: false }, ask);
  // The array must match in length too, so the others may not appear. isAdmin comes from the
  // group's member list, as the user record above lacks it.
  expect(successors).toMatchObject([{ id: "2", name: "Bob", isAdmin: true }]);
});
