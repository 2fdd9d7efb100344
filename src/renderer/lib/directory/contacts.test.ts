/*
 * Checks which of three people remain after the permission check. The mock hands the result
 * straight to the callback that `checkUsersPermission` waits for.
 */
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import { ACTION, CODE } from "../permission/constant.ts";
import { $permission } from "../permission/permission.ts";
import { checkUsersPermission } from "./contacts.ts";

vi.mock("../permission/permission.ts", () => ({ $permission: { checkPermission: vi.fn() } }));

// A refusal that names people removes just those, here "2". One with a missing or empty list
// removes all three.
test.each([
  ["everybody", { code: CODE.success }, "1 2 3"],
  ["those who are not refused", { code: CODE.noChatPermission, noPermissionUserObj: { "2": "2" } }, "1 3"],
  ["nobody without a list of the refused", { code: CODE.unAuthorized }, ""],
  ["nobody when the engine is silent", { code: CODE.noAnswer, noPermissionUserObj: {} }, ""],
])("%s can be selected", async (_, result, expected) => {
  vi.mocked($permission.checkPermission).mockImplementation(async (_, answer) => answer(result as never));
  const users = ["1", "2", "3"].map((userId) => ({ userId: userId as UserId, name: "" }));
  const allowed = await checkUsersPermission(users, ACTION.addGroupMember);
  expect(allowed.map(({ userId }) => userId).join(" ")).toBe(expected);
});
