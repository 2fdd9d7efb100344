import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { inTime } from "../../../../common/inTime.ts";
import { toast } from "../../../lib/appHelper.ts";
import { kvname, type StoredValues } from "../../../lib/kvname.ts";
import { removeAsync, set } from "../../../lib/kvtool.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";

type Invitation = StoredValues[typeof kvname.inviteReason];

/** Of the open window. */
let latest: Invitation | undefined;

/** Those who manage the group decide. The window that sends the request reads from the store whom it is about. */
export async function askForReason(conversationId: ConversationId, userIds: UserId[]): Promise<boolean> {
  if (latest && latest.conversationId !== conversationId) {
    // It comes to the front, to be ended first: nobody who was picked for another group is forgotten.
    await windowManager.showInviteReasonWin(() => askForReason(conversationId, userIds));
    return true;
  }
  // Whoever has thought of somebody else before sending it means all of them.
  const earlier = latest?.conversationId === conversationId ? latest.userIdArr : [];
  const invitation: Invitation = {
    message: t("群主或群管理员已启用“群聊邀请确认”，邀请联系人进群可向群主或群管理员描述原因"),
    reason: "",
    placeholder: t("描述邀请理由..."),
    conversationId,
    userIdArr: [...new Set([...earlier, ...userIds])],
  };
  latest = invitation;
  if (!(await inTime(set(kvname.inviteReason, invitation)))) {
    latest = undefined;
    toast(t("操作失败"));
    return false;
  }
  await windowManager.showInviteReasonWin(() => {
    // The window may have closed just as the next invitation was stored.
    if (latest !== invitation) return;
    latest = undefined;
    removeAsync(kvname.inviteReason);
  });
  return true;
}
