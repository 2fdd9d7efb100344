import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { toast } from "../../../lib/appHelper.ts";
import { kvname, type StoredValues } from "../../../lib/kvname.ts";
import { removeAsync, store } from "../../../lib/kvtool.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";

type Invitation = StoredValues[typeof kvname.inviteReason];

/** The invitation in the open window. */
let latest: Invitation | undefined;

/** Opens the window for asking the group's managers. It reads the picked people from the store. */
export async function askForReason(conversationId: ConversationId, userIds: UserId[]): Promise<boolean> {
  if (latest && latest.conversationId !== conversationId) {
    // The window of another group comes to the front first, so that its picked people are not lost.
    await windowManager.showInviteReasonWin(() => askForReason(conversationId, userIds));
    return true;
  }
  // People that were picked before the request is sent are included.
  const earlier = latest?.conversationId === conversationId ? latest.userIdArr : [];
  const invitation: Invitation = {
    message: t("群主或群管理员已启用“群聊邀请确认”，邀请联系人进群可向群主或群管理员描述原因"),
    reason: "",
    placeholder: t("描述邀请理由..."),
    conversationId,
    userIdArr: [...new Set([...earlier, ...userIds])],
  };
  latest = invitation;
  const stored = await store(kvname.inviteReason, invitation);
  if (stored.code !== 0) {
    latest = undefined;
    toast(reasonOf(stored));
    return false;
  }
  await windowManager.showInviteReasonWin(() => {
    // The window may have been closed while the next invitation was being stored.
    if (latest !== invitation) return;
    latest = undefined;
    removeAsync(kvname.inviteReason);
  });
  return true;
}
