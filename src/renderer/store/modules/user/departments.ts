/*
 * Reads department chains from the engine, with one request for the whole list of ids. A single id
 * travels as a list of one and its chains are unwrapped from the first entry. A failed answer
 * becomes an empty list, which looks the same as having no departments.
 */
import type { ChainsOfPerson } from "../../../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { DepartmentChain } from "../../../../bridge/people.ts";

/** The departments of one person, or of each of several. */
export async function getUserAllDepartmentChains(userId: UserId): Promise<DepartmentChain[]>;
export async function getUserAllDepartmentChains(userIds: UserId[]): Promise<ChainsOfPerson[]>;
export async function getUserAllDepartmentChains(asked: UserId | UserId[]) {
  if (Array.isArray(asked)) return readChains(asked);
  const [chains] = await readChains([asked]);
  return chains?.allDepartmentInfo ?? [];
}

async function readChains(userIds: UserId[]): Promise<ChainsOfPerson[]> {
  const { code, data } = await request("profile/getAllDepartmentChains", { userIds });
  return (code === 0 && data) || [];
}
