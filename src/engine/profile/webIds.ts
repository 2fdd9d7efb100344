import type { PeopleCommands } from "../../bridge/commands/profilePeople.ts";
import { AnswerWithFields } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { switchValue } from "../data/switches.ts";

type IdCommand =
  | "profile/exchangeUserId2Vid"
  | "profile/exchangeUserId2VidHasCorp"
  | "profile/exchangeVid2UserId"
  | "profile/getIsForceAgentConfig";

interface Pair {
  given: string;
  found: string;
}

/** Web applications identify people by their accounts, and departments by the client's own numbers. */
export const webIds: Handlers<Pick<PeopleCommands, IdCommand>> = {
  "profile/exchangeUserId2Vid": ({ userIds = [], openIds = [], partyIds = [] }, context) => ({
    zorbinUserId2UserId: pairs(peopleCalled(context, userIds)),
    openId2UserId: pairs(context.organisation.rows<Pair>`
      SELECT open_id AS given, people.id AS found FROM json_each(${JSON.stringify(openIds)}) AS asked
      JOIN people ON open_id = asked.value WHERE open_id <> '' ORDER BY asked.key`),
    partyId2DepartmentId: departmentsNumbered(context, partyIds).map((id) => ({ [id]: id })),
  }),

  "profile/exchangeUserId2VidHasCorp": ({ userIds }, context) => ({
    zorbinUserId2UserId: pairs(peopleCalled(context, userIds)),
  }),

  "profile/exchangeVid2UserId": ({ userIds = [], departmentIds = [] }, context) => ({
    userId2ZorbinUserId: pairs(context.organisation.rows<Pair>`
      SELECT people.id AS given, account AS found FROM json_each(${JSON.stringify(userIds)}) AS asked
      JOIN people ON people.id = asked.value WHERE account <> '' ORDER BY asked.key`),
    departmentId2PartyId: departmentsNumbered(context, departmentIds).map((id) => ({ [id]: id })),
  }),

  "profile/getIsForceAgentConfig": (_, { organisation }) =>
    new AnswerWithFields({ isForceAgentConfig: switchValue(organisation, "isForceAgentConfig") === true }, undefined),
};

function pairs(found: Pair[]): Record<string, string>[] {
  return found.map(({ given, found }) => ({ [given]: found }));
}

export function peopleCalled({ organisation }: Context, accounts: string[]): Pair[] {
  return organisation.rows<Pair>`
    SELECT asked.value AS given, people.id AS found FROM json_each(${JSON.stringify(accounts)}) AS asked
    JOIN people ON account = asked.value AND account <> '' ORDER BY asked.key`;
}

function departmentsNumbered({ organisation }: Context, ids: (string | number)[]): number[] {
  const found = organisation.rows<{ id: number }>`
    SELECT departments.id FROM json_each(${JSON.stringify(ids)}) AS asked
    JOIN departments ON departments.id = asked.value ORDER BY asked.key`;
  return found.map(({ id }) => id);
}
