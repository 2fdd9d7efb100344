import type { UserRecord } from "../../../bridge/people.ts";
import { isSingleConversation } from "../conversation/rules.ts";
import { conversation_cache } from "../conversationCache.ts";
import { ACTION, CODE } from "./constant.ts";
import { $permission } from "./permission.ts";

/**
 * Whether the chat with this person can be opened. It can before they have accepted: the chat then says what is
 * missing. A refusal is shown. The engine is not asked for a colleague whose chat is in the list, where a click opens it
 * as well.
 */
export async function canOpenChatWith(user: UserRecord): Promise<boolean> {
  if (!user.isExternal && hasChatWith(user)) return true;
  return new Promise((resolve) =>
    $permission.checkPermission({ action: ACTION.goChat, user }, ({ code }) =>
      resolve(code === CODE.success || code === CODE.noChatPermissionByNotFriend),
    ),
  );
}

const hasChatWith = ({ userId }: UserRecord): boolean =>
  conversation_cache
    .peekAll()
    .some(
      ({ conversationId: id }) =>
        isSingleConversation({ conversationId: id }) && id.slice(2).split("_").includes(userId),
    );

/** Whether a group with these people can be created. Those who have to be asked first are named to the person. */
export function canCreateGroupWith(users: UserRecord[]): Promise<boolean> {
  return new Promise((resolve) =>
    $permission.checkPermission({ action: ACTION.addGroupMember, users }, ({ code }) => resolve(code === CODE.success)),
  );
}
