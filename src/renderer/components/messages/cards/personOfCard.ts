/*
 * Opens a profile from a contact card in steps that can each end the attempt. Somebody from
 * outside first has to pass the checks of the cloud service and of the permission, and only then
 * is the person fetched. A failed fetch ends in a toast, a deleted person in a dialog, and
 * otherwise the profile opens with its origin.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { UserProfileFromType, UserQuerySource } from "../../../../common/codes/user.ts";
import { appHelper, toast } from "../../../lib/appHelper.ts";
import { userDisplayName } from "../../../lib/conversation/userNames.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { t } from "../../../lib/translator.ts";
import { userPool } from "../../../lib/userPool.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { openCard, originIn } from "../../profileCard/openCard.ts";

/** Opens the card of the person whom a contact card introduces. */
export async function openPersonOfCard(
  event: MouseEvent,
  message: PageMessage,
  conversation: ConversationRecord | undefined,
): Promise<void> {
  // `userInfo.isExternal` decides whenever it is set, even if it is false. The field of the
  // message itself counts only when the other is missing.
  const isOutside = message.userInfo?.isExternal ?? message.isExternal === true;
  if (isOutside && !(await mayOpenOutsider(message))) return;
  const found = await userPool.getByUserId(message.vid!, {
    isQueryUserInfo: true,
    isForceIpcGet: true,
    needAvatar: true,
    source: UserQuerySource.kPERSONALCARD,
  });
  if (!found) return toast(t("信息拉取失败"));
  if (found.isUserDeleted) {
    const text = t("管理员已将{a}从单位中删除", { a: userDisplayName(found, currentViewer()) });
    return refuse(text);
  }
  // The origin is a set of bits: where the conversation comes from, joined with the mark for a
  // contact card.
  const isFrom = originIn(conversation) | UserProfileFromType.personCard;
  openCard(event, { ...found, senderOfPersonalCard: message.sender }, { conversation, isFrom });
}

/**
 * Says by itself why it refuses when the cloud service is off. If the permission is missing, it
 * only resolves to false and shows nothing here.
 */
async function mayOpenOutsider({ vid: userId }: PageMessage): Promise<boolean> {
  if (!(await $permission.isOpenedCloudService())) {
    refuse(t("管理员已关闭云服务，无法查看外部联系人，如有疑问请联系管理员"));
    return false;
  }
  return new Promise((resolve) => {
    const asked = { action: $permission.ACTION.externalChat, userId };
    $permission.checkPermission(asked, ({ code }) => resolve(code === $permission.CODE.success));
  });
}

function refuse(message: string): void {
  appHelper.getContext().$dialog.show({ title: t("提示"), message, buttons: [t("确定")] });
}
