import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";
import { canOpenChatWith } from "../lib/permission/visiting.ts";
import { userPool } from "../lib/userPool.ts";
import { useMessage } from "./modules/Message.ts";
import { useUser } from "./modules/User.ts";

/**
 * Opens the conversation with one person, or creates a group for several. The signed-in person can be among the
 * members. Answers null if that was refused, after the person has been told why.
 */
export async function handleMemberPickerSubmit(
  members: readonly (UserId | { userId: UserId })[],
  conversationName = "",
  jumpTo = true,
): Promise<ConversationRecord | null> {
  const me = useUser().currUserInfo.userId!;
  const ids = new Set(members.map((member) => (typeof member === "string" ? member : member.userId)));
  ids.delete(me);
  const [first, ...others] = ids;
  if (!first) return null;
  if (others.length === 0) {
    const person = await userPool.getByUserId(first);
    if (person && !(await canOpenChatWith(person))) return null;
  }
  return useMessage().createConversation({ userIds: [...ids, me], conversationName, jumpTo });
}
