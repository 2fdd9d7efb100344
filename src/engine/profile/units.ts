import type { UnitCommands } from "../../bridge/commands/profilePeople.ts";
import { Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { departmentsOf, membersOf, waysDown } from "./departments.ts";
import { departmentsIn, isAwaited, mainUnitOf, ownDepartments, rootOf, scopeOf } from "./directory.ts";
import { colleaguesInRows } from "./rows.ts";

/** A push tells when the unit is there. */
const LOADING = 100;

/** The directory as clients ask for it where the organisation is divided into units. */
export const units: Handlers<UnitCommands> = {
  "profile/bigarchGetRootParty": (_, context) => ({ department: rootOf(context) }),

  "profile/bigarchGetMainUnit": (_, context) => ({ department: mainUnitOf(context) }),

  "profile/bigarchBatchGetParty": ({ departmentIds }, context) => ({
    departments: departmentsOf(context.organisation, ownDepartments(context, departmentIds)),
  }),

  "profile/GetNodesByDepartment": async ({ departmentId }, context) => {
    if (isAwaited(context, departmentId)) throw new Refusal(LOADING);
    return {
      users: await colleaguesInRows(context, membersOf(context.organisation, scopeOf(context, departmentId))),
      departments: departmentsIn(context, departmentId),
    };
  },

  "profile/GetAllUsersByParty": async ({ departmentId }, context) => {
    const members = membersOf(context.organisation, scopeOf(context, departmentId, "recursive"));
    return { userInfos: await colleaguesInRows(context, members) };
  },

  "profile/CheckCanSelectAll": ({ departmentIds }) => Object.fromEntries(departmentIds.map((id) => [id, true])),

  "profile/bigarchClickTabReload": () => ({ change_partyids: [] }),

  "profile/isPartyidsMatchUnitid": ({ partyids, unitid }, { organisation }) => {
    const wayTo = waysDown(organisation, partyids);
    return { match_partyids: partyids.filter((id) => wayTo(id).some(({ id }) => id === unitid)) };
  },

  "profile/saveServerSearchParty": () => undefined,
};
