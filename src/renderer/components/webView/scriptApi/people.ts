import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { textOf, textsOf } from "./fields.ts";

/** Reads ids from a list, or from a text in which ";" separates them. */
export const idsIn = (value: unknown): string[] => textsOf(Array.isArray(value) ? value : textOf(value).split(";"));

interface Names {
  userIds?: string[];
  /** Ids of people of other organisations. */
  openIds?: string[];
}

/** Finds people by an application's own ids. Unknown ids are left out. */
export async function peopleCalled(names: Names, agentId: number): Promise<Record<keyof Names, UserId[]>> {
  const { code, data } = await request("profile/exchangeUserId2Vid", { ...names, ...(agentId && { agentId }) });
  const found = (pairs: object[] = []) => pairs.flatMap((pair) => Object.values(pair) as UserId[]);
  return code === 0
    ? { userIds: found(data.zorbinUserId2UserId), openIds: found(data.openId2UserId) }
    : { userIds: [], openIds: [] };
}
