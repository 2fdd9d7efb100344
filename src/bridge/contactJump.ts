import type { UserId } from "./ids.ts";
import type { DepartmentId } from "./people.ts";

/**
 * The place that the directory shall show: a folder, somebody in a folder, a department, or a person in their
 * department.
 */
export interface ContactJump {
  /** The number of the folder. */
  type?: number;
  userId?: UserId;
  isJumpToDepartment?: boolean;
  /** From the top department down. */
  departmentIds?: DepartmentId[];
  /** The names of these departments, joined by "/", and the part that the directory shows. */
  departmentChain?: string;
  departmentChainDesc?: string;
}
