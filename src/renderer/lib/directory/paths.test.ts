/*
 * Checks which path `computeContactPath` gives for a jump, with the main unit as the only answer
 * faked from the contact API. The departments 1, 5 and 9 stand for the names in
 * "Bank/North/Sales", position by position.
 */
import { expect, test, vi } from "vitest";
import type { ContactJump } from "../../../bridge/contactJump.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { DepartmentRecord } from "../../../bridge/people.ts";
import { currentContactApi } from "../contactApi.ts";
import { computeContactPath } from "./paths.ts";

vi.mock("../contactApi.ts", () => ({ currentContactApi: { getMainUnit: vi.fn() } }));

const userId = "7" as UserId;
const departmentIds = [1, 5, 9];
const departmentChain = "Bank/North/Sales";

// Columns: name, jump, id of the main unit, expected path. "North/Sales" begins at position 1 of
// the chain, so id 1 is dropped and "5/9/7" remains. "South" is not in the chain, so all ids are
// dropped, and the person with them.
test.each<[string, ContactJump, number | undefined, string]>([
  ["a folder", { type: 6 }, undefined, "6"],
  ["somebody in a folder", { type: 9, userId }, undefined, "9/7"],
  ["a department", { isJumpToDepartment: true, departmentIds, userId }, 5, "1/5/9"],
  ["a person", { departmentIds, userId }, undefined, "1/5/9/7"],
  ["a person of another unit", { departmentIds, userId }, 4, "1/5/9/7"],
  [
    "a person whose way is shown from the top",
    { departmentIds, userId, departmentChain, departmentChainDesc: departmentChain },
    5,
    "1/5/9/7",
  ],
  [
    "a person whose way is shown from the unit",
    { departmentIds, userId, departmentChain, departmentChainDesc: "North/Sales" },
    5,
    "5/9/7",
  ],
  [
    "a way that belongs to another chain",
    { departmentIds, userId, departmentChain, departmentChainDesc: "South" },
    5,
    "",
  ],
  ["nowhere", { userId }, undefined, ""],
])("the path to %s", async (_, jump, unit, path) => {
  // `undefined` stands for a person without a main unit.
  const record = unit === undefined ? undefined : ({ departmentId: unit } as DepartmentRecord);
  vi.mocked(currentContactApi.getMainUnit).mockResolvedValue(record);
  expect(await computeContactPath(jump)).toBe(path);
});
