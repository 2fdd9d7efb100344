/*
 * Decides who may add people to a chat, opens the picker and carries out what was picked.
 * startAdding checks room and permission, then sets addingTo, the shared state that says which
 * chat the picker serves. addPicked later takes that chat with the chosen people and goes one of
 * three ways: a new group out of a single chat, a request with a reason, or a direct addition. Its
 * boolean answer decides whether the picker can close.
 */
import { ref, shallowRef } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserInRow, UserRecord } from "../../../../bridge/people.ts";
import { may } from "../../../../common/groupRights.ts";
import { hasMessengerUser, mostOutside } from "../../../components/memberPicker/limits.ts";
import { agrees, ask } from "../../../lib/appHelper.ts";
import { standingOf } from "../../../lib/conversation/rights.ts";
import {
  isExternalConv,
  isGroupConversation,
  isMvNotiConv,
  isSingleConversation,
} from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { ACTION, CODE } from "../../../lib/permission/constant.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { t } from "../../../lib/translator.ts";
import { leadToField } from "../../../lib/typingAhead.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";
import { askForReason } from "./invitation.ts";

/** The chat to which people are being added. Another one may be open by now. */
export const addingTo = shallowRef<ConversationRecord>();
/**
 * Shared by all callers of startAdding. A second call while the first still waits for its checks
 * is dropped, not queued.
 */
const isStarting = ref(false);

/**
 * Read at each call instead of being kept, so it follows the signed-in user. The assertion means
 * that the functions here need somebody to be signed in.
 */
const me = () => useUser().currUserInfo.userId!;

/** `peer` is the other person of a single chat. */
export function mayAdd(conversation: ConversationRecord, peer?: Partial<UserRecord>): boolean {
  // For a group the weaker right to ask is enough here; addPicked decides between adding and
  // asking.
  if (isGroupConversation(conversation)) return may("askToAddMembers", standingOf(conversation, me()));
  return isSingleConversation(conversation) && !peer?.isUserDeleted && !isMvNotiConv(conversation);
}

/** Opens the picker. People without the right are told why before that. */
export async function startAdding(conversation: ConversationRecord): Promise<void> {
  if (isStarting.value) return;
  isStarting.value = true;
  await leadToField(async () => {
    const { conversationId } = conversation;
    // The order matters: when there is no room, the second check is not made at all.
    const isAllowed = (await hasRoom(conversation)) && (await useMessage().canSendSessionMessage(conversationId));
    // Both checks are awaited, and another chat may have been opened meanwhile. In that case the
    // picker stays shut and the answer is false.
    const isWanted = isAllowed && useMessage().currentConversationId === conversationId;
    if (isWanted) addingTo.value = conversation;
    return isWanted;
  }).finally(() => {
    // Runs after a failure too; otherwise one rejected check would block each later start.
    isStarting.value = false;
  });
}

async function hasRoom(conversation: ConversationRecord): Promise<boolean> {
  if (!isExternalConv(conversation)) return true;
  if (isSingleConversation(conversation)) {
    // Adding to an external single chat makes a new group, so the right to create an external
    // group is what counts, not a number of members.
    const asked = { action: ACTION.createExternalGroup, user: useUser().currUserInfo as UserRecord };
    return new Promise((resolve) => $permission.checkPermission(asked, ({ code }) => resolve(code === CODE.success)));
  }
  // Strictly less, so at least one place is free: with a limit of 100, a group of 99 passes and
  // one of 100 is told that it is full.
  if (conversation.count < mostOutside(hasMessengerUser(conversation))) return true;
  const message = t("人数达上限，无法邀请成员加入");
  ask({ type: "info", title: t("提示"), message, buttons: [t("确定")] });
  return false;
}

/** Answers whether the picker can close. After a refusal, which was explained, the picked people stay. */
export async function addPicked(started: ConversationRecord, picked: readonly UserInRow[]): Promise<boolean> {
  // The members may have changed while the picker was open, so the cached conversation is
  // preferred to the one it was started with.
  const conversation = conversation_cache.getConv(started.conversationId) ?? started;
  const { conversationId, memberList } = conversation;
  const members = memberList.map(({ userId }) => userId);
  const added = picked.filter(({ userId }) => userId !== me() && !members.includes(userId));
  // Nobody new was picked, which counts as done: nothing is sent and the picker can close.
  if (added.length === 0) return true;
  const userIds = added.map(({ userId }) => userId);
  const outsiders = added.filter(({ isExternal }) => isExternal).map(({ userId }) => userId);

  if (isSingleConversation(conversation)) {
    await useUser().getExternalUser(outsiders);
    const otherUserId = members.find((userId) => userId !== me());
    // The set keeps each person once. If 3 is picked in the chat of 1 and 2, the new group gets 3,
    // 1, 2.
    const made = { userIds: [...new Set([...userIds, ...members])], otherUserId };
    return (await useMessage().createConversation(made)) !== null;
  }

  // Outsiders in an internal group need consent first, because a new external group comes of it.
  // Declining returns false and keeps the picked people.
  const needsOutsideGroup = outsiders.length > 0 && !isExternalConv(conversation);
  if (needsOutsideGroup) {
    const message = t("需创建一个新的外部群才能支持添加外部联系人加入到群聊");
    if (!(await agrees({ title: "", message, buttons: [t("取消"), t("创建")] }))) return false;
  }
  // A person who has lost both rights by now is refused by the engine, with a reason.
  const standing = standingOf(conversation, me());
  // The direct right wins when both are held; asking is only for those who have nothing else.
  const mustAsk = !may("addMembers", standing) && may("askToAddMembers", standing);
  if (mustAsk) return askForReason(conversationId, userIds);
  await useUser().getExternalUser(outsiders);
  // jumpTo is true just when the outsiders call for another group.
  const change = { conversationId, userIds, jumpTo: needsOutsideGroup };
  return (await useMessage().addConversationMembers(change)) !== null;
}
