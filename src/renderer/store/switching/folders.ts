import { isAppFolderConv, isOutterConv } from "../../lib/conversation/rules.ts";
import type { ConversationEntry } from "../modules/message/state.ts";

/** Opened, it shows conversations in the place of messages. */
export const isFolder = (entry: Pick<ConversationEntry, "conversationId">): boolean =>
  isOutterConv(entry) || isAppFolderConv(entry);
