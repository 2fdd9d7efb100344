import type { ListPart } from "../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId, UserInRow, UserRecord } from "../../bridge/people.ts";
import type { Context } from "../context.ts";
import { membersOf, unitsOf } from "./departments.ts";
import { Hidden } from "./hidden.ts";

/** Lists the members of these departments in parts. Later parts come from the list that was made for the first one. */
export function listMembers(
  context: Context,
  departmentIds: readonly DepartmentId[],
  { from = 0, most = Number.POSITIVE_INFINITY }: ListPart,
): { people: UserInRow[]; total: number } {
  const { organisation, session } = context;
  const scope = departmentIds.join();
  const begun = from > 0 && session.listed?.scope === scope ? session.listed.userIds : undefined;
  const userIds = begun ?? membersOf(organisation, departmentIds);
  const total = userIds.length;
  session.listed = from + most < total ? { scope, userIds } : undefined;
  return { people: colleaguesInRows(context, userIds.slice(from, from + most)), total };
}

function colleaguesInRows({ organisation, me }: Context, userIds: readonly UserId[]): UserInRow[] {
  const people = organisation.rows<
    Pick<UserRecord, "userId" | "name" | "englishName" | "userType"> & { hides: number; remark: string | null }
  >`
    SELECT people.id AS userId, people.name, english_name AS englishName, people.type AS userType, hides,
      remarks.name AS remark
    FROM json_each(${JSON.stringify(userIds)}) AS asked
    CROSS JOIN people ON people.id = asked.value
    LEFT JOIN remarks ON remarks.owner = ${me} AND remarks.person = people.id
    ORDER BY asked.key`;
  const units = unitsOf(organisation, userIds);
  return people.map(({ userId, name, englishName, userType, hides, remark }) => {
    const shows = (field: keyof typeof Hidden) => !(hides & Hidden[field]) || userId === me;
    const unitName = units.get(userId)?.name;
    return {
      userId,
      name,
      ...(userType && { userType }),
      ...(remark && { remarkName: remark }),
      ...(englishName && shows("englishName") && { englishName }),
      ...(unitName && shows("unit") && { unitName }),
    };
  });
}
