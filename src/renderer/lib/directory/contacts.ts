import type { UserInRow } from "../../../bridge/people.ts";
import type { CheckResult } from "../permission/checker.ts";
import { type Action, CODE } from "../permission/constant.ts";
import { $permission } from "../permission/permission.ts";

/** The people with whom the action is allowed. The person has been told about the others. */
export async function checkUsersPermission<User extends UserInRow>(users: User[], action: Action): Promise<User[]> {
  const { code, noPermissionUserObj = {} } = await new Promise<CheckResult>((resolve) =>
    $permission.checkPermission({ action, users, forSendMsg: false }, resolve),
  );
  // A refusal without a list of people counts for all.
  const isRefusedToAll = code !== CODE.success && Object.keys(noPermissionUserObj).length === 0;
  return isRefusedToAll ? [] : users.filter(({ userId }) => !(userId in noPermissionUserObj));
}
