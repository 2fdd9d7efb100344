import { isAppFolderConv, isOutterConv } from "../../lib/conversation/rules.ts";
import type { ConversationEntry } from "../modules/message/state.ts";

/** A folder shows conversations instead of messages when it is opened. */
export const isFolder = (entry: Pick<ConversationEntry, "conversationId">): boolean =>
  isOutterConv(entry) || isAppFolderConv(entry);
