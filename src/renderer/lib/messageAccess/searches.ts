import type { MessageSearch, PlaceSearch } from "../../../bridge/commands/conversation.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { DataOf } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";

/** Answers an empty list when the search fails. */
export async function ipcSearchMessageInConversation(
  search: MessageSearch,
): Promise<{ messages: PageMessage[]; totalSize: number }> {
  const { code, data } = await request("conversation/search", search);
  const { messages = [], totalSize = messages.length } = code === 0 ? data : {};
  return { messages, totalSize };
}

export async function ipcSearchMessageManager(
  search: PlaceSearch,
): Promise<DataOf<"conversation/searchUserAndConver">> {
  const { code, data } = await request("conversation/searchUserAndConver", search);
  return code === 0 ? data : {};
}
