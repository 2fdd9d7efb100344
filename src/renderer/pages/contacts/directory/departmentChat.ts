import { ipcSend } from "../../../../bridge/pageHelpers.ts";
import type { DepartmentRecord } from "../../../../bridge/people.ts";
import { agrees, ask, toast } from "../../../lib/appHelper.ts";
import { currentContactApi } from "../../../lib/contactApi.ts";
import { getChatMaxCount } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

/** A group of everybody in a department and below it. */
export async function talkToDepartment({ departmentId, name }: DepartmentRecord): Promise<void> {
  if (!(await agrees({ title: "", message: t("确定发起该部门的群聊？") }))) return;
  const [count, limit] = await Promise.all([currentContactApi.getDepartmentUserCount(departmentId), getChatMaxCount()]);
  if (count > limit - 1) {
    await ask({ type: "warning", message: t("超过人数限制,无法创建群聊"), buttons: [t("确定")] });
    return;
  }
  const members = await currentContactApi.getDepartAllMembers(departmentId);
  if (members.length === 0) return toast(t("创建群聊失败"));
  const userIds = [...new Set([...members.map(({ userId }) => userId), useUser().currUserInfo.userId!])];
  const conversation = await useMessage().createConversation({ userIds, conversationName: name, jumpTo: false });
  if (conversation) ipcSend("resetCurrentConversation", { conversationId: conversation.conversationId });
}
