import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { httpReg } from "../../../lib/links/rules.ts";
import { getAlinkText, isLearnMore, isNeedAddFriendsMsg, isShareHistoryMsg } from "../../../lib/message/events.ts";
import { isChatPermissionNeedApply } from "../../../lib/message/kinds.ts";
import {
  isGroupManageInfoMsg,
  isInviteConfirmMsg,
  isInviteConfirmMsgFromMaster,
  isInviterInConversation,
} from "../../../lib/message/rights.ts";
import { isMemberInviteConfirmed } from "../../../lib/message/state.ts";
import { t } from "../../../lib/translator.ts";

export type EventLink = { label: string } & (
  | { to: "address"; address: string }
  | { to: "administrators" | "sharing" | "invitation" | "chatRequest" }
);

/** What the line of an event offers to whoever reads it. */
export function eventLink(message: PageMessage, conversation: ConversationRecord, me: UserId): EventLink | undefined {
  if (isShareHistoryMsg(message)) return { label: t("分享历史消息"), to: "sharing" };
  if (isGroupManageInfoMsg(message, me)) return { label: t("查看详情"), to: "administrators" };
  if (isInviteConfirmMsg(message, me) && !isInviteConfirmMsgFromMaster(message)) {
    const isDone = isMemberInviteConfirmed(message) || isInviterInConversation(message, conversation.memberList);
    return { label: isDone ? t("已确认") : t("去确认"), to: "invitation" };
  }
  if (isChatPermissionNeedApply(message)) return { label: t("申请聊天"), to: "chatRequest" };
  if (isNeedAddFriendsMsg(message)) return undefined;

  const { linkText = "" } = message;
  const attributes = getAlinkText(message);
  const address = attributes
    ? (/href=["']?([^"'\s]+)/.exec(attributes)?.[1] ?? attributes.trim())
    : httpReg.test(linkText) && linkText;
  const label = /<a [^<>]*>(.*?)<\/a>/.exec(linkText)?.[1] || (isLearnMore(message) && t("了解更多"));
  return address && label ? { label, to: "address", address } : undefined;
}
