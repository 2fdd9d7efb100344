/*
 * Builds the menu item for leaving a group. The owner of a group that is not dismissed gets a
 * submenu for handing it over first, and anybody else gets a plain click that leaves.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { MenuItem } from "../../../../bridge/menu.ts";
import { ask } from "../../../lib/appHelper.ts";
import { leaveGroup, mayLeave } from "../../../lib/conversation/leaving.ts";
import { isMaster } from "../../../lib/conversation/rights.ts";
import { isDismissGroupConversation, isMasterAloneAfterConvDismissed } from "../../../lib/conversation/rules.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

export interface LeavingHelpers {
  /** Opens the choice of the next owner. */
  handOver: (group: ConversationRecord) => void;
  /** The name of the group, for questions. Another one may be open. */
  nameIt: () => string;
}

export function leavingItem(group: ConversationRecord, { handOver, nameIt }: LeavingHelpers): MenuItem<() => void> {
  // Decides between submenu and click, and also disables the item for an owner whom
  // isMasterAloneAfterConvDismissed finds alone.
  const isOwner = isMaster(group, useUser().currUserInfo.userId!);
  // The name is asked for at the click, not when the menu is built.
  const leave = () => leaveGroup(group, nameIt(), ask);
  // The choice of the next owner opens after mayLeave has agreed; otherwise the click ends there.
  const passOn = async () => (await mayLeave(group, ask)) && handOver(group);
  return {
    label: t("退出群聊"),
    enabled: useMessage().isMyBelongConv(group) && !(isOwner && isMasterAloneAfterConvDismissed(group)),
    ...(isOwner && !isDismissGroupConversation(group)
      ? { submenu: [{ label: t("转让群主后退出"), click: passOn }] }
      : { click: leave }),
  };
}
