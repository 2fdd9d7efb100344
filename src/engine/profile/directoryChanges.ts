/*
 * Changes of departments and of who belongs to them. No command leads here: people change the directory on a server. Each
 * tells the clients what to read again.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import type { Change } from "../data/organisation.ts";

export function addMember(change: Change, departmentId: DepartmentId, userId: UserId, job = ""): void {
  change.run`INSERT INTO members (department, person, job, is_main) VALUES (${departmentId}, ${userId}, ${job}, 0)`;
  change.announce("directoryChanged", { departmentIds: [departmentId] });
}

export function removeMember(change: Change, departmentId: DepartmentId, userId: UserId): void {
  change.run`DELETE FROM members WHERE department = ${departmentId} AND person = ${userId}`;
  change.announce("directoryChanged", { departmentIds: [departmentId] });
}

export function renameDepartment(change: Change, departmentId: DepartmentId, name: string): void {
  const { parent, isUnit } = change.row<{ parent: DepartmentId | null; isUnit: number }>`
    UPDATE departments SET name = ${name} WHERE id = ${departmentId} RETURNING parent, is_unit AS isUnit`!;
  const isNewTree = parent === null || isUnit === 1;
  change.announce("directoryChanged", { departmentIds: [parent ?? departmentId], isNewTree });
}
