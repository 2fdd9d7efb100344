/*
 * Collects what the confirmation window shows about an invitation and opens that window. The
 * people and the stored message are requested together, and the window opens only after both have
 * arrived. The message read again decides whether the invitation is confirmed, while the other
 * details come from the message on the screen.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { nickNameInConv, userDisplayName } from "../../../lib/conversation/userNames.ts";
import { isInviterInConversation } from "../../../lib/message/rights.ts";
import { isMemberInviteConfirmed } from "../../../lib/message/state.ts";
import { getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import { userPool } from "../../../lib/userPool.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { currentViewer } from "../../../store/viewer.ts";

/**
 * Shows who is invited, by whom and why. The record is read again, because another administrator may have confirmed it.
 */
export async function openInvitation(shown: PageMessage, conversation: ConversationRecord): Promise<void> {
  const asked = shown.confirmAddMemberMessageInfo;
  if (!asked) return;
  const { fromvid: fromId, memberList: newMemberIds, reason } = asked;
  // An empty list of messages leaves `message` as the one shown. If either request fails, no
  // window opens.
  const [found, [message = shown]] = await Promise.all([
    userPool.getsByUserIdArr([fromId, ...newMemberIds], { needAvatar: true, needDeparts: true, isForceIpcGet: true }),
    getMessagesByIds([shown.messageId]),
  ]);
  const { conversationId, name: groupName, memberList } = conversation;
  const isMember = (id: string) => memberList.some(({ userId }) => userId === id);
  // People who were not found are left out here, but their ids stay in `newMemberIds`, so the two
  // lists can differ in length.
  const users = newMemberIds.flatMap((id) => {
    const user = found[id];
    return user ? { ...user, hasInConv: isMember(id) } : [];
  });
  // The window needs an inviter even if the record was not found; then it has the id and an empty
  // name.
  const inviter = found[fromId] ?? ({ userId: fromId, name: "" } as UserRecord);
  // `needsOutsideGroup` is true only if the group is not external and somebody external would be
  // new in it. An external person who is already a member does not count.
  await windowManager.showInviteConfirmWin({
    message: shown,
    data: {
      conversationId,
      groupName,
      fromId,
      newMemberIds,
      reason,
      inviterInfo: {
        ...inviter,
        displayName: userDisplayName(inviter, currentViewer(), nickNameInConv(conversation, fromId)),
      },
      users,
      needsOutsideGroup:
        !isExternalConv(conversation) && users.some(({ isExternal, hasInConv }) => isExternal && !hasInConv),
      isConfirmed: isMemberInviteConfirmed(message) || isInviterInConversation(shown, memberList),
      serverId: shown.serverId,
      ticket: shown.ticket ?? "",
    },
  });
}
