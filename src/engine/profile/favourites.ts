import type { FavouriteCommands } from "../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { Context, Handlers } from "../context.ts";
import type { Change } from "../data/organisation.ts";

/**
 * People and departments that somebody has marked. They are stored in the organisation's file, so that they are the
 * same on every computer.
 */
export const favourites: Handlers<FavouriteCommands> = {
  "conversation/changeFrequentContacts": ({ userIds, isAdd }, { organisation, me }) =>
    organisation.commit((change) => {
      const asked = JSON.stringify(userIds);
      const changed = isAdd
        ? change.rows`
            INSERT OR IGNORE INTO favourite_people (owner, person)
            SELECT ${me}, people.id FROM json_each(${asked}) AS asked CROSS JOIN people ON people.id = asked.value
            ORDER BY asked.key RETURNING person`
        : change.rows`
            DELETE FROM favourite_people WHERE owner = ${me} AND person IN (SELECT value FROM json_each(${asked}))
            RETURNING person`;
      if (changed.length > 0) tellContacts(change, me);
    }),

  "conversation/getFrequentContacts": (_, context) => ({ userIdList: favouritePeople(context) }),

  "conversation/isFrequentContact": ({ userId }, context) => ({ result: favouritePeople(context).includes(userId) }),

  "conversation/containExternalFrequentContact": (_, { organisation, me }) => ({
    result: Boolean(organisation.row`
      SELECT 1 FROM favourite_people JOIN people ON people.id = person
      WHERE owner = ${me} AND company <> (SELECT company FROM people WHERE id = ${me})`),
  }),

  "conversation/changeFrequentDepartments": ({ departmentIds, isAdd }, { organisation, me }) =>
    organisation.commit((change) => {
      const asked = JSON.stringify(departmentIds);
      const changed = isAdd
        ? change.rows`
            INSERT OR IGNORE INTO favourite_departments (owner, department)
            SELECT ${me}, id FROM departments WHERE id IN (SELECT CAST(value AS INTEGER) FROM json_each(${asked}))
            RETURNING department`
        : change.rows`
            DELETE FROM favourite_departments WHERE owner = ${me}
              AND department IN (SELECT CAST(value AS INTEGER) FROM json_each(${asked})) RETURNING department`;
      if (changed.length === 0) return;
      const push = { eventName: "profile/frequentDepartmentListChange", eventData: {} } as const;
      change.announce("pushTo", { userIds: [me], push });
    }),

  "conversation/getFrequentDepartments": (_, context) => ({ departmentIdList: favouriteDepartments(context) }),

  "conversation/isFrequentDepartment": ({ departmentId }, context) => ({
    result: favouriteDepartments(context).includes(String(departmentId)),
  }),
};

function favouritePeople({ organisation, me }: Context): UserId[] {
  const people = organisation.rows<{ person: UserId }>`
    SELECT person FROM favourite_people WHERE owner = ${me} ORDER BY number`;
  return people.map(({ person }) => person);
}

/** In the order of the directory. */
function favouriteDepartments({ organisation, me }: Context): string[] {
  const departments = organisation.rows<{ id: string }>`
    SELECT CAST(id AS TEXT) AS id FROM favourite_departments JOIN departments ON id = department
    WHERE owner = ${me} ORDER BY place, department`;
  return departments.map(({ id }) => id);
}

export function tellContacts(change: Change, userId: UserId): void {
  const push = { eventName: "profile/frequentContactsListChange", eventData: {} } as const;
  change.announce("pushTo", { userIds: [userId], push });
}
