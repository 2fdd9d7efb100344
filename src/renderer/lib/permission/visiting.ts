import type { UserRecord } from "../../../bridge/people.ts";
import { ACTION, CODE } from "./constant.ts";
import { $permission } from "./permission.ts";

/** Who has not accepted yet can be visited: the chat says what is missing. A refusal explains itself. */
export function mayVisit(user: UserRecord): Promise<boolean> {
  return new Promise((resolve) =>
    $permission.checkPermission({ action: ACTION.goChat, user }, ({ code }) =>
      resolve(code === CODE.success || code === CODE.noChatPermissionByNotFriend),
    ),
  );
}

/** Some may want to be asked first. Who they are has been said by then. */
export function mayGather(users: UserRecord[]): Promise<boolean> {
  return new Promise((resolve) =>
    $permission.checkPermission({ action: ACTION.addGroupMember, users }, ({ code }) => resolve(code === CODE.success)),
  );
}
