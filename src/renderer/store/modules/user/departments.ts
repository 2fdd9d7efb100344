import type { ChainsOfPerson } from "../../../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { DepartmentChain, DepartmentId, DepartmentRecord, UserRecord } from "../../../../bridge/people.ts";
import { currentContactApi } from "../../../lib/contactApi.ts";
import { userPool } from "../../../lib/userPool.ts";

/** Where people belong. The engine keeps the directory: nothing of it is kept here. */
export const departmentActions = {
  refreshDepartments,
  getDepartmentChain,
  getAllDepartmentChains,
  getUserAllDepartmentChains,
  getDepartment,
  getSubDepartments,
  getDepartmentUsers,
};

function refreshDepartments(): void {
  request("profile/refreshDepartments", {});
}

async function getDepartmentChain(userId: UserId): Promise<ChainsOfPerson | undefined> {
  const { code, data } = await request("profile/getDepartmentChain", { userId });
  return code === 0 ? data : undefined;
}

async function getAllDepartmentChains(userIds: UserId[]): Promise<ChainsOfPerson[]> {
  const { code, data } = await request("profile/getAllDepartmentChains", { userIds });
  return (code === 0 && data) || [];
}

/** One person's departments, or those of each person asked for. */
export async function getUserAllDepartmentChains(userId: UserId): Promise<DepartmentChain[]>;
export async function getUserAllDepartmentChains(userIds: UserId[]): Promise<ChainsOfPerson[]>;
export async function getUserAllDepartmentChains(asked: UserId | UserId[]) {
  if (Array.isArray(asked)) return getAllDepartmentChains(asked);
  const [chains] = await getAllDepartmentChains([asked]);
  return chains?.allDepartmentInfo ?? [];
}

interface DepartmentWithContents extends DepartmentRecord {
  departments: DepartmentRecord[];
  users: UserRecord[];
}

async function getDepartment(asked: {
  departmentId: DepartmentId;
  needSubDepartments?: boolean;
  needDepartmentUsers?: boolean;
}): Promise<DepartmentWithContents | undefined> {
  const { departmentId, needSubDepartments, needDepartmentUsers } = asked;
  const [department, departments, users] = await Promise.all([
    currentContactApi.getDepartmentInfo(departmentId),
    needSubDepartments ? getSubDepartments(departmentId) : [],
    needDepartmentUsers ? getDepartmentUsers(departmentId) : [],
  ]);
  return department && { ...department, departments, users };
}

async function getSubDepartments(departmentId: DepartmentId): Promise<DepartmentRecord[]> {
  const { code, data } = await request("profile/getDepartments", { departmentId });
  return (code === 0 && data?.departments) || [];
}

async function getDepartmentUsers(departmentId: DepartmentId): Promise<UserRecord[]> {
  const { code, data } = await request("profile/getDepartmentUsers", { departmentId });
  const users = (code === 0 && data?.users) || [];
  return userPool.getsByUserIdArr(
    users.map(({ userId }) => userId),
    { arraytype: true },
  );
}
