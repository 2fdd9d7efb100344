import type { FileEntry } from "../../../../bridge/message.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import { processMessages } from "../../../lib/messageAccess/processing.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { currentViewer } from "../../viewer.ts";

/** The list may know a path that the message does not have yet. */
function withPath(message: PageMessage | undefined, { fileLocalPath }: FileEntry<string>): PageMessage | undefined {
  return message && fileLocalPath && !message.fileLocalPath ? { ...message, fileLocalPath } : message;
}

/** The entries with the fields of their messages. Entries whose message is gone are left out. */
async function processFiles(files: FileEntry<string>[]): Promise<PageMessage[] | undefined> {
  const records = await getMessagesByIds(files.map(({ messageId }) => messageId));
  // the engine has just listed them, so this is a failure
  if (records.length === 0 && files.length > 0) return undefined;
  const messages = await processMessages(records, currentViewer(), { source: MessageSource.history });
  const byId = new Map(messages.map((message) => [message.messageId, message]));
  return files.flatMap((file) => {
    const message = byId.get(file.messageId);
    return message ? { ...file, ...message } : [];
  });
}

/**
 * Files or pictures of a conversation; nothing when they cannot be read. Messages of `known` entries are not read
 * again.
 */
export async function ipcGetConversationFilesByMatchConditions(
  asked: ArgsOf<"message/getConversationFilesByMatchConditions">,
  known: readonly PageMessage[] = [],
): Promise<PageMessage[] | undefined> {
  const { code, data } = await requestInTime("message/getConversationFilesByMatchConditions", asked);
  if (code !== 0) return undefined;
  const byId = new Map(known.map((message) => [message.messageId, message]));
  const news = await processFiles(data.files.filter(({ messageId }) => !byId.has(messageId)));
  for (const message of news ?? []) byId.set(message.messageId, message);
  return news && data.files.flatMap((file) => withPath(byId.get(file.messageId), file) ?? []);
}
