import { setImmediate as otherCalls } from "node:timers/promises";
import type { UserId } from "../../bridge/ids.ts";
import type { UserInRow } from "../../bridge/people.ts";
import type { Context } from "../context.ts";
import { unitsOf } from "./departments.ts";
import { Hidden } from "./hidden.ts";

/** Few milliseconds' work. */
const AT_ONCE = 500;

/** Colleagues as rows show them, in the order asked. However many there are, other commands are answered meanwhile. */
export async function colleaguesInRows(context: Context, userIds: readonly UserId[]): Promise<UserInRow[]> {
  const rows: UserInRow[] = [];
  for (let start = 0; start < userIds.length; start += AT_ONCE) {
    if (start > 0) await otherCalls();
    rows.push(...readRows(context, userIds.slice(start, start + AT_ONCE)));
  }
  return rows;
}

function readRows({ organisation, me }: Context, userIds: readonly UserId[]): UserInRow[] {
  const people = organisation.rows<
    Pick<UserInRow, "userId" | "name" | "englishName" | "userType"> & { hides: number; remark: string | null }
  >`
    SELECT people.id AS userId, people.name, english_name AS englishName, people.type AS userType, hides,
      remarks.name AS remark
    FROM json_each(${JSON.stringify(userIds)}) AS asked
    CROSS JOIN people ON people.id = asked.value
    LEFT JOIN remarks ON remarks.owner = ${me} AND remarks.person = people.id
    ORDER BY asked.key`;
  const units = unitsOf(organisation, userIds);
  return people.map(({ userId, name, englishName, userType, hides, remark }) => {
    const show = (text: string, field: keyof typeof Hidden) => (hides & Hidden[field] && userId !== me ? "" : text);
    return {
      userId,
      name,
      englishName: show(englishName, "englishName"),
      remarkName: remark ?? "",
      userType,
      unitName: show(units.get(userId)?.name ?? "", "unit"),
      isUserDeleted: false,
      isExternal: false,
    };
  });
}
