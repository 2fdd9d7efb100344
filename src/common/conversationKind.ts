import type { ConversationId } from "../bridge/ids.ts";
import { ConversationType } from "./codes/conversation.ts";

const FIXED = new Map<string, ConversationType>([
  ["ADMIN", ConversationType.Admin],
  ["FILEASSIST", ConversationType.FileAssist],
  ["MAIL", ConversationType.Mail],
  ["ANNOUNCE", ConversationType.Announce],
  ["APPROVAL", ConversationType.Approval],
  ["CALENDAR_ASSISTANT", ConversationType.CalendaAssistant],
  ["SERVICE_NOTIFICATION", ConversationType.ServiceNotification],
  ["OpenAPIConversation", ConversationType.OpenAPIConversation],
  ["CLOUD_DISK_ASSIST", ConversationType.CloudDisk],
  ["WORK_JOURNAL", ConversationType.WorkJournal],
  ["PAYMENT", ConversationType.Payment],
  ["HIDDEN_APP_CONVERGE", ConversationType.AppFolder],
  ["Y:10050", ConversationType.ChatPermissionsApply],
  ["Y:10055", ConversationType.SMS],
  ["Y:10058", ConversationType.IndustryNews],
  ["Y:10059", ConversationType.ShieldConversationGroup],
  ["Y:10077", ConversationType.Emergency],
  ["Y:10081", ConversationType.Cabora],
  ["Y:10082", ConversationType.Notaro],
  ["Y:10085", ConversationType.Meeting],
  ["Y:11002", ConversationType.OuterConv],
]);

/** A conversation's id tells its kind. */
export function getConversationTypeByConversationId(id: ConversationId): ConversationType | undefined {
  const fixed = FIXED.get(id);
  if (fixed) return fixed;
  if (id.startsWith("S:")) return ConversationType.Single;
  if (id.startsWith("R:") || id.startsWith("E:")) return ConversationType.Group;
  return id.startsWith("O") ? ConversationType.App : undefined;
}
