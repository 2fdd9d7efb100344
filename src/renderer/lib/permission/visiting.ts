import type { UserRecord } from "../../../bridge/people.ts";
import { ACTION, CODE } from "./constant.ts";
import { $permission } from "./permission.ts";

/**
 * Whether the chat with this person can be opened. It can before they have accepted: the chat then says what is
 * missing. A refusal is shown.
 */
export function mayVisit(user: UserRecord): Promise<boolean> {
  return new Promise((resolve) =>
    $permission.checkPermission({ action: ACTION.goChat, user }, ({ code }) =>
      resolve(code === CODE.success || code === CODE.noChatPermissionByNotFriend),
    ),
  );
}

/** Whether a group with these people can be created. Those who have to be asked first are named to the person. */
export function mayGather(users: UserRecord[]): Promise<boolean> {
  return new Promise((resolve) =>
    $permission.checkPermission({ action: ACTION.addGroupMember, users }, ({ code }) => resolve(code === CODE.success)),
  );
}
