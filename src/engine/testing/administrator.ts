/*
 * Opens an organisation's file by its path and hands out three directory changes, each made in a
 * separate commit, so that several calls in a row are not one change.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { openOrganisation } from "../data/organisation.ts";
import { addMember, removeMember, renameDepartment } from "../profile/directoryChanges.ts";

/** Changes the directory while clients are running. */
export function administrator(organisationFile: string) {
  // Opened once and shared by the functions below, so they can be used only until the caller calls
  // `close`.
  const { commit, close } = openOrganisation(organisationFile);
  return {
    addMember: (department: DepartmentId, person: UserId, job?: string) =>
      commit((change) => addMember(change, department, person, job)),
    removeMember: (department: DepartmentId, person: UserId) =>
      commit((change) => removeMember(change, department, person)),
    renameDepartment: (department: DepartmentId, name: string) =>
      commit((change) => renameDepartment(change, department, name)),
    close,
  };
}
