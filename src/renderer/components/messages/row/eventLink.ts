/*
 * Tests a message against one kind of event after another and returns the link of the first that
 * applies. Several kinds end the search even when they give no link, so the order of the checks
 * matters. Messages of no special kind come last and are searched for an address. The field `to`
 * tells the caller what the link opens and which further fields it has.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { isSingleConversation } from "../../../lib/conversation/rules.ts";
import { httpReg } from "../../../lib/links/rules.ts";
import {
  aroundFavourites,
  getAlinkText,
  isLearnMore,
  isNeedAddFriendsMsg,
  isShareHistoryMsg,
} from "../../../lib/message/events.ts";
import {
  isChatPermissionApproved,
  isChatPermissionNeedApply,
  isChatPermissionPassed,
} from "../../../lib/message/kinds.ts";
import {
  isGroupManageInfoMsg,
  isInviteConfirmMsg,
  isInviteConfirmMsgFromMaster,
  isInviterInConversation,
} from "../../../lib/message/rights.ts";
import { isMemberInviteConfirmed } from "../../../lib/message/state.ts";
import { t } from "../../../lib/translator.ts";

export type EventLink = {
  label: string;
  /** The text before the link, if the line has no other text. */
  before?: string;
  after?: string;
} & (
  | { to: "address"; address: string }
  | { to: "administrators" | "sharing" | "invitation" | "favourites" }
  | { to: "chatRequest" | "contactRequest"; person: UserId }
);

/** The link in the line of an event, if there is one for the reader. */
export function eventLink(message: PageMessage, conversation: ConversationRecord, me: UserId): EventLink | undefined {
  if (isShareHistoryMsg(message)) return { label: t("分享历史消息"), to: "sharing" };
  // Returns in both cases, so such a message never reaches the search for an address.
  if (isGroupManageInfoMsg(message, me)) {
    // Somebody who is no longer an administrator has no details to see.
    return message.modifyAdminInfo?.cmdType === 0 ? { label: t("查看详情"), to: "administrators" } : undefined;
  }
  // An invitation by the owner needs no confirmation and goes on to the later checks.
  if (isInviteConfirmMsg(message, me) && !isInviteConfirmMsgFromMaster(message)) {
    const isDone = isMemberInviteConfirmed(message) || isInviterInConversation(message, conversation.memberList);
    return { label: isDone ? t("已确认") : t("去确认"), to: "invitation" };
  }
  const { linkText = "", controlContent: before } = message;
  if (isChatPermissionPassed(message) || isChatPermissionApproved(message)) {
    const parts = aroundFavourites(before);
    // Without the words for the link, `parts` is undefined and so is the result.
    return parts && { ...parts, to: "favourites" };
  }
  // Undefined in groups, where no single other person is meant.
  const person = otherOf(conversation, me);
  if (isChatPermissionNeedApply(message)) {
    // The sender stands in when the conversation names nobody else. A contact request below has no
    // such fallback.
    const asked = person ?? message.sender;
    return asked && { label: t("申请聊天"), to: "chatRequest", person: asked };
  }
  if (isNeedAddFriendsMsg(message)) {
    if (!person) return undefined;
    return {
      ...(linkText ? { label: linkText } : { before, label: t("发送联系人申请") }),
      to: "contactRequest",
      person,
    };
  }

  const attributes = getAlinkText(message);
  const address = attributes
    ? (/href=["']?([^"'\s]+)/.exec(attributes)?.[1] ?? attributes.trim())
    : httpReg.test(linkText) && linkText;
  // `||` also passes over an empty text between the tags, which `??` would keep as the label.
  const label = /<a [^<>]*>(.*?)<\/a>/.exec(linkText)?.[1] || (isLearnMore(message) && t("了解更多"));
  return address && label ? { label, to: "address", address } : undefined;
}

function otherOf(conversation: ConversationRecord, me: UserId): UserId | undefined {
  if (!isSingleConversation(conversation)) return undefined;
  return conversation.memberList?.find(({ userId }) => userId !== me)?.userId;
}
