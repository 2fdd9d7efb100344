/*
 * Maps a conversation to the path of a bundled picture under static/image. The kind is worked out
 * first by the shared rules, then looked up in a fixed table, with one case for messenger chats
 * handled ahead of the table. A kind that the table lacks ends at the default picture, so the
 * answer is undefined only when there is no conversation.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import { ConversationType } from "../../../common/codes/conversation.ts";
import { conversationKind, isMvNotiConv } from "./rules.ts";

/**
 * Partial on purpose: a kind such as Group has no entry and gets the default picture. Paths are
 * relative to static/image/.
 */
const PICTURES: Partial<Record<ConversationType, string>> = {
  [ConversationType.Admin]: "avatar/icon_avatar_admin@2x.png",
  [ConversationType.Announce]: "avatar/icon_avatar_announce@2x.png",
  [ConversationType.Approval]: "avatar/icon_avatar_approval@2x.png",
  [ConversationType.CalendaAssistant]: "avatar/icon_calendar_assistant@2x.png",
  [ConversationType.ChatPermissionsApply]: "avatar/icon_chat_permissions_apply@2x.png",
  [ConversationType.FileAssist]: "avatar/avatar_file_transfer_light.svg",
  [ConversationType.IndustryNews]: "avatar/icon_conv_industry_news@2x.png",
  [ConversationType.Mail]: "avatar/icon_avatar_mail@2x.png",
  [ConversationType.Payment]: "avatar/icon_avatar_payment@2x.png",
  [ConversationType.ServiceNotification]: "avatar/icon_avatar_service_notification.svg",
  [ConversationType.ShieldConversationGroup]: "avatar/icon_conv_shield@2x.png",
  [ConversationType.SMS]: "avatar/icon_conv_sms@2x.png",
  [ConversationType.WorkJournal]: "avatar/icon_avatar_journal@2x.png",
  [ConversationType.Meeting]: "avatar/icon_workbench_facilitator.svg",
  [ConversationType.OuterConv]: "outter/icon_outter.png",
  [ConversationType.Cabora]: "icons/cabora/zoq_disk/Cabora.svg",
  [ConversationType.Notaro]: "icons/cabora/notaro/Notaro.svg",
  [ConversationType.Emergency]: "avatar/emergency_notice.svg",
};

/** The picture of an application's or system conversation. */
export function getAppAvatarSync(
  conversation: Pick<ConversationRecord, "conversationId" | "conversationType" | "creatorId"> | undefined,
): string | undefined {
  if (!conversation) return undefined;
  const kind = conversationKind(conversation);
  // Single has no entry in the table, so without this case these chats would get the default
  // picture.
  const isMessenger = kind === ConversationType.Single && isMvNotiConv(conversation);
  const picture = isMessenger ? "avatar/icon_avatar_brixteam.svg" : kind && PICTURES[kind];
  return `static/image/${picture ?? "avatar/icon_default_avatar_openapi@2x.png"}`;
}
