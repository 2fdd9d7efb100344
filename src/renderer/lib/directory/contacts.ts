import type { UserInRow } from "../../../bridge/people.ts";
import type { CheckResult } from "../permission/checker.ts";
import { type Action, CODE } from "../permission/constant.ts";
import { $permission } from "../permission/permission.ts";

/** Those with whom it is allowed. Why the others are left out has been said by then. */
export async function checkUsersPermission<User extends UserInRow>(users: User[], action: Action): Promise<User[]> {
  const { code, noPermissionUserObj = {} } = await new Promise<CheckResult>((resolve) =>
    $permission.checkPermission({ action, users, forSendMsg: false }, resolve),
  );
  // Without a list of the refused it is refused to all.
  const isRefusedToAll = code !== CODE.success && Object.keys(noPermissionUserObj).length === 0;
  return isRefusedToAll ? [] : users.filter(({ userId }) => !(userId in noPermissionUserObj));
}
