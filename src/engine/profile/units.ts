/*
 * Answers the commands that show a directory by units, mostly by passing the request to the
 * queries of directory.ts, departments.ts and rows.ts. A department id is first turned into a
 * scope, and the rest of the request, `part`, goes on to `listMembers` with it. A few commands
 * have fixed answers and read nothing.
 */
import type { UnitCommands } from "../../bridge/commands/profilePeople.ts";
import { DirectoryRefusal } from "../../common/codes/organisation.ts";
import { Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { departmentsOf, waysDown } from "./departments.ts";
import { departmentsIn, isAwaited, mainUnitOf, ownDepartments, rootOf, scopeOf } from "./directory.ts";
import { listMembers } from "./rows.ts";

/** Commands for the directory of organisations that are divided into units. */
export const units: Handlers<UnitCommands> = {
  "profile/bigarchGetRootParty": (_, context) => ({ department: rootOf(context) }),

  "profile/bigarchGetMainUnit": (_, context) => ({ department: mainUnitOf(context) }),

  "profile/bigarchBatchGetParty": ({ departmentIds }, context) => ({
    departments: departmentsOf(context.organisation, ownDepartments(context, departmentIds)),
  }),

  "profile/GetNodesByDepartment": ({ departmentId, ...part }, context) => {
    // Comes before any rows are read, so an awaited department is answered with the code for
    // loading instead of a list.
    if (isAwaited(context, departmentId)) throw new Refusal(DirectoryRefusal.loading);
    const { people: users, total } = listMembers(context, scopeOf(context, departmentId), part);
    return { users, total, departments: departmentsIn(context, departmentId) };
  },

  "profile/GetAllUsersByParty": ({ departmentId, ...part }, context) => {
    // "recursive" is what sets this apart from the command above, which also returns departments
    // for the client to open.
    const { people: userInfos, total } = listMembers(context, scopeOf(context, departmentId, "recursive"), part);
    return { userInfos, total };
  },

  "profile/CheckCanSelectAll": ({ departmentIds }) => Object.fromEntries(departmentIds.map((id) => [id, true])),

  "profile/bigarchClickTabReload": () => ({ change_partyids: [] }),

  "profile/isPartyidsMatchUnitid": ({ partyids, unitid }, { organisation }) => {
    // Prepared once for the whole list, then asked for each id.
    const wayTo = waysDown(organisation, partyids);
    // The inner `id` is a step on the way and hides the outer one, which is the department being
    // tested. Matches keep the order of `partyids`.
    return { match_partyids: partyids.filter((id) => wayTo(id).some(({ id }) => id === unitid)) };
  },

  "profile/saveServerSearchParty": () => undefined,
};
