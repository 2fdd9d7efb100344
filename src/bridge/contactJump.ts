import type { UserId } from "./ids.ts";
import type { DepartmentId } from "./people.ts";

/** Where the directory shall lead: to a folder or somebody in it, to a department, or to a person in theirs. */
export interface ContactJump {
  /** A folder's number. */
  type?: number;
  userId?: UserId;
  isJumpToDepartment?: boolean;
  /** From the top down. */
  departmentIds?: DepartmentId[];
  /** The names on that way, joined by "/", and the part of them that the directory shows. */
  departmentChain?: string;
  departmentChainDesc?: string;
}
