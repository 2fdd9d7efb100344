import type { ChainsOfPerson, DirectoryCommands } from "../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId, DepartmentRecord } from "../../bridge/people.ts";
import { DirectoryRefusal } from "../../common/codes/organisation.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Push } from "../events.ts";
import {
  chainOf,
  countMembers,
  departmentsBelow,
  departmentsOf,
  departmentsWithin,
  placesOf,
  unitsOf,
  waysDown,
} from "./departments.ts";
import { listMembers } from "./rows.ts";

/**
 * The directory is read from the organisation's file, so nothing has to be downloaded first. Commands for trying things
 * out can pretend that parts are still missing.
 */
export const directory: Handlers<DirectoryCommands> = {
  "profile/needSyncUserOrDepartmentData": ({ departmentId }, { session }) =>
    new AnswerWithFields(
      { needSyncUserOrDepartmentData: departmentId === 0 && session.directoryPercent < 100 },
      undefined,
    ),

  "profile/hasNeedUpdateTypeUserByDepartment": ({ departmentId }, context) =>
    new AnswerWithFields({ hasNeedUpdateTypeUserByDepartment: isAwaited(context, departmentId) }, undefined),

  "profile/syncSubUserAndDepartmentNodesData": ({ departmentIds }, context) => {
    if (!departmentIds.some((id) => isAwaited(context, id))) context.push(treePush(context, departmentIds));
  },

  "profile/syncAllOrganizationInfo": (_, context) => synchronise(context),

  "profile/refreshDepartments": (_, context) => synchronise(context),

  "profile/organizationLimitDisplay": (_, context) => ({ limit: !seesDirectory(context) }),

  "profile/getRootParty": (_, context) => rootOf(context),

  "profile/getMainUnit": (_, context) => mainUnitOf(context),

  "profile/hasUnitOrAdminDivisionByUser": ({ userId }, { organisation }) => ({
    res: userId !== "" && unitsOf(organisation, [userId]).size > 0,
  }),

  "profile/getLoginUserMainUnitId": (_, context) => ({ departmentId: mainUnitOf(context).departmentId }),

  "profile/getLoginUserShownUnit": (_, { organisation, me }) => {
    const unit = unitsOf(organisation, [me]).get(me);
    const [main] = placesOf(organisation, [me]).get(me) ?? [];
    const way = main?.way.map(({ id }) => id) ?? [];
    return { departmentIds: unit ? way.slice(0, way.indexOf(unit.id) + 1) : way.slice(0, 1) };
  },

  "profile/getDepartmentInfo": ({ departmentId }, context) => {
    const [department] = departmentsOf(context.organisation, ownDepartments(context, [departmentId]));
    if (!department) throw new Refusal(FAILED);
    return department;
  },

  "profile/getDepartments": ({ departmentId }, context) => ({ departments: departmentsIn(context, departmentId) }),

  "profile/getDepartmentUsers": ({ departmentId, type, ...part }, context) => {
    const { people: users, total } = listMembers(context, scopeOf(context, departmentId, type), part);
    return { users, total };
  },

  "profile/getDepartmentUserCount": ({ departmentId, type }, context) => ({
    count: countMembers(context.organisation, scopeOf(context, departmentId, type)),
  }),

  "profile/getDepartmentChain": ({ userId }, context) => ({
    userId,
    allDepartmentInfo: chainsOf(context, [userId])[0]?.allDepartmentInfo ?? [],
  }),

  "profile/getAllDepartmentChains": ({ userIds }, context) => chainsOf(context, userIds),

  "profile/getAllDepartmentIdPaths": ({ userIds }, context) => {
    const places = placesOf(context.organisation, colleagues(context, userIds));
    return Object.fromEntries(
      [...places].map(([userId, places]) => [
        userId,
        places.map(({ way }) => [...way.map(({ id }) => id), userId].join("/")),
      ]),
    );
  },

  "profile/getDepartmentChainWithDepartmentId": ({ departmentId }, context) => {
    const [own] = ownDepartments(context, departmentId === "" ? [] : [departmentId]);
    const way = own === undefined ? [] : waysDown(context.organisation, [own])(own);
    const above = way.slice(0, -1).map(({ name }) => name);
    return { departmentIds: way.map(({ id }) => id), departmentChain: above.join("/") };
  },
};

export function seesDirectory({ organisation, me }: Context): boolean {
  return Boolean(organisation.row`SELECT 1 FROM people WHERE id = ${me} AND sees_directory`);
}

export function rootOf(context: Context): DepartmentRecord {
  const { organisation, me } = context;
  const root = organisation.row<{ id: DepartmentId }>`
    SELECT id FROM departments WHERE parent IS NULL AND company = (SELECT company FROM people WHERE id = ${me})`;
  const [department] = root && seesDirectory(context) ? departmentsOf(organisation, [root.id]) : [];
  if (!department) throw new Refusal(DirectoryRefusal.hidden, i18n.t("你没有权限查看通讯录"));
  return department;
}

export function mainUnitOf({ organisation, me }: Context): DepartmentRecord {
  const unit = unitsOf(organisation, [me]).get(me);
  const [department] = unit ? departmentsOf(organisation, [unit.id]) : [];
  if (!department) throw new Refusal(FAILED);
  return department;
}

export function departmentsIn(context: Context, id: DepartmentId): DepartmentRecord[] {
  const { organisation } = context;
  return openDepartments(context, [id]).flatMap((own) =>
    departmentsOf(organisation, departmentsBelow(organisation, own)),
  );
}

/** The department alone, or with all departments below it. */
export function scopeOf(context: Context, id: DepartmentId, type?: "recursive"): DepartmentId[] {
  const own = openDepartments(context, [id]);
  return type === "recursive" ? own.flatMap((id) => departmentsWithin(context.organisation, id)) : own;
}

/** Removes departments of other companies. */
export function ownDepartments({ organisation, me }: Context, ids: readonly DepartmentId[]): DepartmentId[] {
  const own = organisation.rows<{ id: DepartmentId }>`
    SELECT departments.id FROM json_each(${JSON.stringify(ids)}) AS asked
    CROSS JOIN departments ON departments.id = asked.value
    WHERE company = (SELECT company FROM people WHERE id = ${me}) ORDER BY asked.key`;
  return own.map(({ id }) => id);
}

/** Removes departments that this person may not open. */
function openDepartments(context: Context, ids: readonly DepartmentId[]): DepartmentId[] {
  return seesDirectory(context) ? ownDepartments(context, ids) : [];
}

/** Removes people of other companies: only colleagues may see in which departments somebody is. */
function colleagues(context: Context, userIds: readonly UserId[]): UserId[] {
  const { organisation, me } = context;
  if (!seesDirectory(context)) return userIds.filter((userId) => userId === me);
  const found = organisation.rows<{ userId: UserId }>`
    SELECT people.id AS userId FROM json_each(${JSON.stringify(userIds)}) AS asked
    CROSS JOIN people ON people.id = asked.value
    WHERE company = (SELECT company FROM people WHERE id = ${me}) ORDER BY asked.key`;
  return found.map(({ userId }) => userId);
}

export function chainsOf(context: Context, userIds: readonly UserId[]): ChainsOfPerson[] {
  const places = placesOf(context.organisation, colleagues(context, userIds));
  return [...places].map(([userId, places]) => ({ userId, allDepartmentInfo: places.map(chainOf) }));
}

/**
 * Sends the pushes for which pages wait when they ask for the directory. A code other than 0 means that it has failed.
 */
export function synchronise(context: Context, code = 0): void {
  const { directoryPercent } = context.session;
  const eventData = { code, syncBigOrganizationProcess: directoryPercent };
  context.push({ eventName: "profile/organizationProcess", eventData });
  if (directoryPercent === 100) context.push(treePush(context, []));
}

/** Whether the department or one below it is still missing. */
export function isAwaited({ organisation, session }: Context, id: DepartmentId): boolean {
  const { awaitedDepartments } = session;
  return awaitedDepartments.size > 0 && waysDown(organisation, [id])(id).some(({ id }) => awaitedDepartments.has(id));
}

export interface DirectoryChange {
  /** Departments whose name, members or departments below have changed. */
  departmentIds: DepartmentId[];
  /** The top level has changed. */
  isNewTree?: boolean;
}

/** In organisations with units, pages read those anew too. */
export function changePushes(context: Context, { departmentIds, isNewTree }: DirectoryChange): Push[] {
  const own = ownDepartments(context, departmentIds);
  if (own.length === 0) return [];
  const wayTo = waysDown(context.organisation, own);
  const units = new Set(own.flatMap((id) => wayTo(id).findLast(({ isUnit }) => isUnit)?.id ?? []));
  const unitPushes = [...units].map(
    (departmentId): Push => ({
      eventName: "profile/OtherUnitLoadStatusNotify",
      eventData: { unit_department: { departmentId }, status: 1, percent: 100 },
    }),
  );
  return [treePush(context, own, isNewTree), ...unitPushes];
}

function treePush(context: Context, departmentIdList: DepartmentId[], needReloadTree = false): Push {
  const isLimitDisplayOrganization = !seesDirectory(context);
  return {
    eventName: "profile/organizationUpdateEnd",
    eventData: { needReloadTree, isLimitDisplayOrganization, departmentIdList },
  };
}
