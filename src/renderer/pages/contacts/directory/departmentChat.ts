import type { DepartmentRecord, UserInRow } from "../../../../bridge/people.ts";
import { agrees, ask, toast } from "../../../lib/appHelper.ts";
import { currentContactApi } from "../../../lib/contactApi.ts";
import { checkUsersPermission } from "../../../lib/directory/contacts.ts";
import { Event } from "../../../lib/event.ts";
import { ACTION } from "../../../lib/permission/constant.ts";
import { getChatMaxCount } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../../../store/modules/User.ts";
import { handleMemberPickerSubmit } from "../../../store/newChats.ts";
import { asPartOf, leadToChat } from "../../../store/switching/writingAhead.ts";

/**
 * Creates a group with all people of a department, except those who may not be invited. Answers whether it was created;
 * if not, the person knows why.
 */
export async function talkToDepartment(department: DepartmentRecord): Promise<boolean> {
  if (!(await agrees({ title: "", message: t("确定发起该部门的群聊？") }))) return false;
  return leadToChat(async (_, opening) => {
    const others = await othersIn(department);
    const allowed = others.length > 0 ? await checkUsersPermission(others, ACTION.addGroupMember) : [];
    if (allowed.length === 0) return false;
    const conversation = await handleMemberPickerSubmit(allowed, department.name, false);
    if (!conversation) return false;
    asPartOf(opening, () => Event.$emit("showFound", { conversationId: conversation.conversationId }));
    return true;
  });
}

/** Its people without the signed-in one. When there is nobody, or too many for a group, the person is told. */
async function othersIn(department: DepartmentRecord): Promise<UserInRow[]> {
  const members = await membersOf(department).catch(() => []);
  if (!members) {
    ask({ type: "warning", message: t("超过人数限制，无法创建群聊"), buttons: [t("确定")] });
    return [];
  }
  const others = members.filter(({ userId }) => userId !== useUser().currUserInfo.userId);
  if (others.length === 0) toast(t("创建群聊失败"));
  return others;
}

/** Nothing when there are too many people for a group. */
async function membersOf({ departmentId }: DepartmentRecord): Promise<UserInRow[] | undefined> {
  const [count, limit] = await Promise.all([currentContactApi.getDepartmentUserCount(departmentId), getChatMaxCount()]);
  return count < limit ? currentContactApi.getDepartAllMembers(departmentId) : undefined;
}
