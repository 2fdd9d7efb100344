/*
 * Builds the menu of a message's sender, looking the person up first and handing showMenu a
 * promise of the items. Writing and viewing the profile are offered for each person found,
 * mentioning only for other members of the conversation.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { MenuItem } from "../../../../bridge/menu.ts";
import { UserType } from "../../../../common/codes/user.ts";
import { showMenu } from "../../../lib/contextMenu.ts";
import { fomateName } from "../../../lib/conversation/userNames.ts";
import { t } from "../../../lib/translator.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { actOnPerson } from "../../../store/personActions.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { openCard } from "../../profileCard/openCard.ts";

/** Opens the menu of a message's sender. Applications have none. */
export function openSenderMenu(event: MouseEvent, userId: UserId, conversation: ConversationRecord): void {
  event.preventDefault();
  showMenu(senderMenu(event, userId, conversation));
}

async function senderMenu(event: MouseEvent, userId: UserId, conversation: ConversationRecord) {
  const person = await userPool.getByUserId(userId);
  // An unknown sender is treated like an application: there are no items.
  if (!person || person.userType === UserType.kApp) return undefined;
  const viewer = currentViewer();
  const items: MenuItem<() => void>[] = [
    { label: t("发消息"), click: () => actOnPerson("write", person, {}) },
    { label: t("查看资料"), click: () => openCard(event, person, { conversation }) },
  ];
  // Somebody who has left the member list cannot be mentioned, nor can viewers mention themselves.
  const member = conversation.memberList.find((one) => one.userId === userId);
  if (member && userId !== viewer.user.userId) {
    // An empty nickname falls back to the formatted name too. The label and the mention share this
    // name.
    const name = member.nickName || fomateName(person, viewer);
    items.push({ label: `@${name}`, click: () => useMessage().setAtUser({ userId, name }) });
  }
  return items;
}
