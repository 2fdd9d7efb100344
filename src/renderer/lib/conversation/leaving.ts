import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { DialogOptions, DialogResult } from "../../../bridge/dialog.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { UserType } from "../../../common/codes/user.ts";
import { reasonOf } from "../reasonOf.ts";
import { requestInTime } from "../requestInTime.ts";
import { t } from "../translator.ts";
import { isForbiddenQuit } from "./rules.ts";
import { type NameOrder, userDisplayName } from "./userNames.ts";

/** Shows a dialog and waits for the answer. */
export type Ask = (options: DialogOptions) => Promise<DialogResult | undefined>;

/** A member who can become the new owner, as the picker lists them. */
export interface Successor {
  id: UserId;
  userId: UserId;
  name: string;
  userInfo: UserRecord;
  isAdmin: boolean;
  isMaster: false;
  isChecked: false;
  disabled: false;
  leaf: false;
}

const tell = (ask: Ask, message: string) =>
  ask({ type: "info", title: t("提示"), message, buttons: [t("确定")] }).then(() => false);

async function agrees(ask: Ask, message: string, button: string): Promise<boolean> {
  const answer = await ask({ type: "info", title: t("提示"), message, buttons: [t("取消"), button] });
  return answer !== undefined && "index" in answer && answer.index === 1;
}

/** Says so when leaving is forbidden. */
export async function mayLeave(conversation: ConversationRecord, ask: Ask): Promise<boolean> {
  if (!isForbiddenQuit(conversation)) return true;
  return tell(ask, t("群管理员已启用“禁止退出群聊”，群成员须由群主或群管理员移除才能退出群聊"));
}

/** Whether the person has left. */
export async function leaveGroup(
  conversation: ConversationRecord,
  groupName: string,
  ask: Ask,
  consequence = t("退出后不会通知群聊中其他成员，且不会再接收此群聊消息"),
): Promise<boolean> {
  if (!(await mayLeave(conversation, ask))) return false;
  if (!(await agrees(ask, `${t("确定退出“{a}”？", { a: groupName })}\n${consequence}`, t("退出")))) return false;
  const { conversationId } = conversation;
  return isDone(await requestInTime("conversation/exitGroupConversation", { conversationId }), ask);
}

/** For an owner without colleagues in the group: the engine chooses among the others. */
export const leaveToOutsiders = (conversation: ConversationRecord, groupName: string, ask: Ask): Promise<boolean> =>
  leaveGroup(conversation, groupName, ask, t("群里没有你的同事，你退出后会由外部成员担任群主"));

/** Colleagues in the group, as the engine lists them. Nothing when they cannot be read, which the person is told. */
export async function findSuccessors(
  { conversationId, creatorId, memberList }: ConversationRecord,
  order: NameOrder,
  ask: Ask,
): Promise<Successor[] | undefined> {
  const answer = await requestInTime("profile/getGroupMembersDisplayInfo", { conversationId });
  if (!(await isDone(answer, ask))) return undefined;
  const choices = answer.data.users.filter(
    ({ userId, corpany, userType = UserType.kNormal }) =>
      userId && userId !== creatorId && !corpany && userType < UserType.kApp,
  );
  return choices.map((userInfo) => ({
    id: userInfo.userId,
    userId: userInfo.userId,
    name: userDisplayName(userInfo, order),
    userInfo,
    isAdmin: memberList.some(({ userId, isAdmin }) => userId === userInfo.userId && isAdmin),
    ...({ isMaster: false, isChecked: false, disabled: false, leaf: false } as const),
  }));
}

/** Answers whether the owner has left. If only the change of the owner has worked, `reload` shows the new one. */
export async function handOverAndLeave(
  { conversationId }: ConversationRecord,
  { userId, ...names }: { userId: UserId; successorName: string; groupName: string },
  { ask, reload }: { ask: Ask; reload: () => void },
): Promise<boolean> {
  const question = t("确定选择{a}为“{b}”的新群主，你将自动放弃群主身份并退出群聊", {
    a: names.successorName,
    b: names.groupName,
  });
  if (!(await agrees(ask, question, t("确定")))) return false;
  const change = { conversationId, newAdminId: userId };
  const isLeft =
    (await isDone(await requestInTime("conversation/changeConversationMaster", change), ask)) &&
    (await isDone(await requestInTime("conversation/exitGroupConversation", { conversationId }), ask));
  if (!isLeft) reload();
  return isLeft;
}

async function isDone(answer: NativeResult, ask: Ask): Promise<boolean> {
  return answer.code === 0 || tell(ask, reasonOf(answer));
}
