import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { openOrganisation } from "../data/organisation.ts";

/** Changes the directory as an administrator would, while clients are running. */
export function administrator(organisationFile: string) {
  const organisation = openOrganisation(organisationFile);
  return {
    addMember(departmentId: DepartmentId, userId: UserId, job = ""): void {
      organisation.commit((change) => {
        change.run`
          INSERT INTO members (department, person, job, is_main) VALUES (${departmentId}, ${userId}, ${job}, 0)`;
        change.announce("directoryChanged", { departmentIds: [departmentId] });
      });
    },

    removeMember(departmentId: DepartmentId, userId: UserId): void {
      organisation.commit((change) => {
        change.run`DELETE FROM members WHERE department = ${departmentId} AND person = ${userId}`;
        change.announce("directoryChanged", { departmentIds: [departmentId] });
      });
    },

    renameDepartment(departmentId: DepartmentId, name: string): void {
      organisation.commit((change) => {
        const { parent, isUnit } = change.row<{ parent: DepartmentId | null; isUnit: number }>`
          UPDATE departments SET name = ${name} WHERE id = ${departmentId} RETURNING parent, is_unit AS isUnit`!;
        const isNewTree = parent === null || isUnit === 1;
        change.announce("directoryChanged", { departmentIds: [parent ?? departmentId], isNewTree });
      });
    },

    close: () => organisation.close(),
  };
}
