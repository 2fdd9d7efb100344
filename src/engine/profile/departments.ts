import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentChain, DepartmentId, DepartmentRecord } from "../../bridge/people.ts";
import type { Reader } from "../data/database.ts";

interface Department {
  id: DepartmentId;
  name: string;
  parent: DepartmentId | null;
  isUnit: number;
}

interface Membership {
  userId: UserId;
  department: DepartmentId;
  job: string;
  isMain: number;
}

/** A department in which somebody works, with the names of all departments above, from the top down. */
interface Place extends Membership {
  way: Department[];
}

/** These departments in the order asked. Ids that no department has are left out. */
export function departmentsOf(organisation: Reader, ids: readonly DepartmentId[]): DepartmentRecord[] {
  const found = organisation.rows<{ id: DepartmentId; name: string; above: DepartmentId | null; aboveName: string }>`
    SELECT departments.id, departments.name, above.id AS above, coalesce(above.name, '') AS aboveName
    FROM json_each(${JSON.stringify(ids)}) AS asked
    CROSS JOIN departments ON departments.id = asked.value
    LEFT JOIN departments AS above ON above.id = departments.parent
    ORDER BY asked.key`;
  return found.map(({ id, name, above, aboveName }) => ({
    departmentId: id,
    name,
    ...(above !== null && { superiorDepartmentId: above }),
    superiorName: aboveName,
    parentDepartmentName: aboveName,
  }));
}

export function departmentsBelow(organisation: Reader, id: DepartmentId): DepartmentId[] {
  const below = organisation.rows<{
    id: DepartmentId;
  }>`SELECT id FROM departments WHERE parent = ${id} ORDER BY place, id`;
  return below.map(({ id }) => id);
}

/** The department itself and all below it, in the order in which an open tree shows them. */
export function departmentsWithin(organisation: Reader, id: DepartmentId): DepartmentId[] {
  const within = organisation.rows<{ id: DepartmentId }>`
    WITH RECURSIVE within (id, place, depth) AS (
      SELECT id, place, 0 FROM departments WHERE id = ${id}
      UNION ALL
      SELECT departments.id, departments.place, depth + 1 FROM within JOIN departments ON departments.parent = within.id
      ORDER BY 3 DESC, 2, 1
    ) SELECT id FROM within`;
  return within.map(({ id }) => id);
}

/** The people in these departments, each once, in the order of the departments. */
export function membersOf(organisation: Reader, departments: readonly DepartmentId[]): UserId[] {
  const members = organisation.rows<{ userId: UserId }>`
    SELECT person AS userId FROM json_each(${JSON.stringify(departments)}) AS asked
    CROSS JOIN members ON members.department = asked.value
    JOIN people ON people.id = members.person
    WHERE status = 'member'
    GROUP BY person ORDER BY min(asked.key), members.place, pinyin`;
  return members.map(({ userId }) => userId);
}

export function countMembers(organisation: Reader, departments: readonly DepartmentId[]): number {
  return organisation.row<{ count: number }>`
    SELECT count(DISTINCT person) AS count FROM json_each(${JSON.stringify(departments)}) AS asked
    CROSS JOIN members ON members.department = asked.value
    WHERE person NOT IN (SELECT id FROM people WHERE status <> 'member')`!.count;
}

/** The departments of each person, the main one first. People without any are left out. */
export function placesOf(organisation: Reader, userIds: readonly UserId[]): Map<UserId, Place[]> {
  const asked = JSON.stringify(userIds);
  const memberships = organisation.rows<Membership>`
    SELECT person AS userId, department, job, is_main AS isMain
    FROM json_each(${asked}) AS asked CROSS JOIN members ON members.person = asked.value
    ORDER BY asked.key, is_main DESC, department`;
  const wayTo = waysDown(organisation, [...new Set(memberships.map(({ department }) => department))]);
  return Map.groupBy(
    memberships.map((membership) => ({ ...membership, way: wayTo(membership.department) })),
    ({ userId }) => userId,
  );
}

/** Returns a function that gives the departments above one of these, from the top down. */
export function waysDown(organisation: Reader, ids: readonly DepartmentId[]): (id: DepartmentId) => Department[] {
  const departments = organisation.rows<Department>`
    WITH RECURSIVE above (id) AS (
      SELECT value FROM json_each(${JSON.stringify(ids)})
      UNION
      SELECT parent FROM above JOIN departments USING (id) WHERE parent IS NOT NULL
    ) SELECT id, name, parent, is_unit AS isUnit FROM above JOIN departments USING (id)`;
  const byId = new Map(departments.map((department) => [department.id, department]));
  const wayTo = (id: DepartmentId | null): Department[] => {
    const department = id === null ? undefined : byId.get(id);
    return department ? [...wayTo(department.parent), department] : [];
  };
  return wayTo;
}

export function chainOf({ way, job, isMain }: Place): DepartmentChain {
  const names = way.map(({ name }) => name).join("/");
  return {
    departmentIds: way.map(({ id }) => id),
    departmentChain: names,
    departmentChainDesc: names,
    departmentIdInfoArray: way.map(({ id }, level) => {
      const isOwn = level === way.length - 1;
      return { departmentid: id, job: isOwn ? job : "", is_main_department: isOwn && isMain === 1 };
    }),
  };
}

/** The unit that each person belongs to: the nearest one above their main department. Most organisations have none. */
export function unitsOf(organisation: Reader, userIds: readonly UserId[]): Map<UserId, Department> {
  const units = new Map<UserId, Department>();
  if (!organisation.row`SELECT 1 FROM departments WHERE is_unit LIMIT 1`) return units;
  const people = organisation.rows<{ userId: UserId; department: DepartmentId }>`
    SELECT value AS userId, department FROM json_each(${JSON.stringify(userIds)}) AS asked
    CROSS JOIN members ON person = asked.value AND department =
      (SELECT department FROM members WHERE person = asked.value ORDER BY is_main DESC, department LIMIT 1)`;
  const departments = [...new Set(people.map(({ department }) => department))];
  const wayTo = waysDown(organisation, departments);
  const unitOf = new Map(departments.map((id) => [id, wayTo(id).findLast(({ isUnit }) => isUnit)]));
  for (const { userId, department } of people) {
    const unit = unitOf.get(department);
    if (unit) units.set(userId, unit);
  }
  return units;
}
