/*
 * Checks the order and the titles that barRows gives to a mixed list, once sorted by company and
 * once by hand.
 */
import { expect, test } from "vitest";
import { UserType } from "../../../../../common/codes/user.ts";
import { barRows, isMember, type Member } from "./barRows.ts";

/**
 * Sets only the fields that barRows reads, hence the cast. Without a company there is no corpany
 * and so no title.
 */
const member = (userId: string, company = "", userType: UserType = UserType.kNormal) => {
  const corpany = company ? { corpanyId: company, corpShortName: company } : undefined;
  return { userId, corpany, userType } as Member;
};

test.each([
  ["the name of each other company stands above its people", false, ["ann", "# North", "eve", "fay", "# South", "gus"]],
  ["a list sorted by hand names no companies", true, ["ann", "eve", "fay", "gus"]],
])("%s, and applications and robots come last", (_, isSortedByHand, people) => {
  // The robot and the application stand first on purpose, to show that they are moved to the end.
  const members = [
    member("robot", "", UserType.kRobot),
    member("app", "", UserType.kApp),
    member("ann"),
    member("eve", "North"),
    member("fay", "North"),
    member("gus", "South"),
  ];
  const shown = barRows(members, isSortedByHand).map((row) => (isMember(row) ? row.userId : `# ${row.title}`));
  expect(shown).toEqual([...people, "# 群应用", "app", "# 群机器人 ·1", "robot"]);
});
