import type { FileEntry } from "../../../../bridge/message.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import { processMessages } from "../../../lib/messageAccess/processing.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { currentViewer } from "../../viewer.ts";

/** The file may have come to this machine since. */
function withPath(message: PageMessage | undefined, { fileLocalPath }: FileEntry<string>): PageMessage | undefined {
  return message && fileLocalPath && !message.fileLocalPath ? { ...message, fileLocalPath } : message;
}

/** The entries with all that their messages tell. Those whose message is gone are left out. */
async function processFiles(files: FileEntry<string>[]): Promise<PageMessage[] | undefined> {
  const records = await getMessagesByIds(files.map(({ messageId }) => messageId));
  if (records.length === 0 && files.length > 0) return undefined; // the engine has just listed them
  const messages = await processMessages(records, currentViewer(), { source: MessageSource.history });
  const byId = new Map(messages.map((message) => [message.messageId, message]));
  return files.flatMap((file) => {
    const message = byId.get(file.messageId);
    return message ? { ...file, ...message } : [];
  });
}

/**
 * Files or pictures of a conversation. Nothing when they cannot be read. Of those that are `known` the messages are not
 * asked for again.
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
