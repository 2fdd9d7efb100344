/*
 * Tells from the id of a conversation alone what kind it is, without asking the engine. Fixed ids
 * are looked up in a table, and the others are told apart by how they begin. The same constants
 * serve as keys of that table and in the check for folders, so both agree on the ids.
 */
import type { ConversationId, UserId } from "../bridge/ids.ts";
import { ConversationType } from "./codes/conversation.ts";

export const EXTERNAL_FOLDER = "Y:11002" as ConversationId;
export const APP_FOLDER = "HIDDEN_APP_CONVERGE" as ConversationId;
export const CHAT_APPLICATIONS = "Y:10050" as ConversationId;
export const FILE_ASSISTANT = "FILEASSIST" as ConversationId;
export const SERVICE_NOTIFICATIONS = "SERVICE_NOTIFICATION" as ConversationId;

/** Whether the conversation is a folder: it contains conversations instead of messages. */
export const isFolder = (conversationId: ConversationId) =>
  conversationId === EXTERNAL_FOLDER || conversationId === APP_FOLDER;

/**
 * Keys are compared exactly, including upper and lower case. An id in the style of "Y:10055" has a
 * kind only if it is listed here, because no prefix rule below covers "Y:".
 */
const FIXED = new Map<string, ConversationType>([
  ["ADMIN", ConversationType.Admin],
  [FILE_ASSISTANT, ConversationType.FileAssist],
  ["MAIL", ConversationType.Mail],
  ["ANNOUNCE", ConversationType.Announce],
  ["APPROVAL", ConversationType.Approval],
  ["CALENDAR_ASSISTANT", ConversationType.CalendaAssistant],
  [SERVICE_NOTIFICATIONS, ConversationType.ServiceNotification],
  ["OpenAPIConversation", ConversationType.OpenAPIConversation],
  ["CLOUD_DISK_ASSIST", ConversationType.CloudDisk],
  ["WORK_JOURNAL", ConversationType.WorkJournal],
  ["PAYMENT", ConversationType.Payment],
  [APP_FOLDER, ConversationType.AppFolder],
  [CHAT_APPLICATIONS, ConversationType.ChatPermissionsApply],
  ["Y:10055", ConversationType.SMS],
  ["Y:10058", ConversationType.IndustryNews],
  ["Y:10059", ConversationType.ShieldConversationGroup],
  ["Y:10077", ConversationType.Emergency],
  ["Y:10081", ConversationType.Cabora],
  ["Y:10082", ConversationType.Notaro],
  ["Y:10085", ConversationType.Meeting],
  [EXTERNAL_FOLDER, ConversationType.OuterConv],
]);

/** The chat of two people. Its id does not depend on who asks. */
export function singleChatOf(one: UserId, other: UserId): ConversationId {
  // Sorting makes the id the same for both orders of the arguments. It compares as text, not by
  // number: 9 and 10 give "S:10_9" either way.
  return `S:${[one, other].sort().join("_")}` as ConversationId;
}

/** The kind of a conversation, from its id. */
export function getConversationTypeByConversationId(id: ConversationId): ConversationType | undefined {
  // The table has to come before the prefixes: "OpenAPIConversation" also begins with "O" and
  // would otherwise count as an app.
  const fixed = FIXED.get(id);
  if (fixed) return fixed;
  if (id.startsWith("S:")) return ConversationType.Single;
  if (id.startsWith("R:") || id.startsWith("E:")) return ConversationType.Group;
  return id.startsWith("O") ? ConversationType.App : undefined;
}
