import type { UnitCommands } from "../../bridge/commands/profilePeople.ts";
import type { Handlers } from "../context.ts";
import { departmentsOf, membersOf, waysDown } from "./departments.ts";
import { departmentsIn, mainUnitOf, ownDepartments, rootOf, scopeOf } from "./directory.ts";
import { recordsOf } from "./records.ts";

/** The directory as clients ask for it where the organisation is divided into units. */
export const units: Handlers<UnitCommands> = {
  "profile/bigarchGetRootParty": (_, context) => ({ department: rootOf(context) }),

  "profile/bigarchGetMainUnit": (_, context) => ({ department: mainUnitOf(context) }),

  "profile/bigarchBatchGetParty": ({ departmentIds }, context) => ({
    departments: departmentsOf(context.organisation, ownDepartments(context, departmentIds)),
  }),

  "profile/GetNodesByDepartment": ({ departmentId }, context) => {
    const { organisation, me } = context;
    return {
      users: recordsOf(organisation, me, membersOf(organisation, scopeOf(context, departmentId))),
      departments: departmentsIn(context, departmentId),
    };
  },

  "profile/GetAllUsersByParty": ({ departmentId }, context) => {
    const { organisation, me } = context;
    return {
      userInfos: recordsOf(organisation, me, membersOf(organisation, scopeOf(context, departmentId, "recursive"))),
    };
  },

  "profile/CheckCanSelectAll": ({ departmentIds }) => Object.fromEntries(departmentIds.map((id) => [id, true])),

  "profile/bigarchClickTabReload": () => ({ change_partyids: [] }),

  "profile/isPartyidsMatchUnitid": ({ partyids, unitid }, { organisation }) => {
    const wayTo = waysDown(organisation, partyids);
    return { match_partyids: partyids.filter((id) => wayTo(id).some(({ id }) => id === unitid)) };
  },

  "profile/saveServerSearchParty": () => undefined,
};
