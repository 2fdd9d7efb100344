import type { ConversationId } from "../../../../bridge/ids.ts";
import { type Content, displayText, readContent } from "../../../lib/content/content.ts";
import { Event } from "../../../lib/event.ts";
import { escapeHTML } from "../../../lib/markup.ts";
import {
  deleteConversationExtInfoFromDb,
  getConversationExtInfoFromDb,
  setConversationExtInfoToDb,
} from "../../../lib/messageTool/drafts.ts";
import { useUser } from "../User.ts";

export interface Draft {
  content: Content;
  /** Its readers shall confirm it. */
  needConfirmMsg: boolean;
}

/** What whoever is signed in has begun to write in each conversation. */
export function draftActions() {
  function readDraft(conversationId: ConversationId): Draft {
    const { userId } = useUser().currUserInfo;
    const stored = userId && getConversationExtInfoFromDb(conversationId, userId);
    if (!stored) return { content: { ops: [] }, needConfirmMsg: false };
    return { content: readContent(stored.draftContents), needConfirmMsg: stored.needConfirmMsg === true };
  }

  /** Without a word in it there is none. */
  function updateConversationDraft(conversationId: ConversationId, { content, needConfirmMsg }: Draft): void {
    const { userId } = useUser().currUserInfo;
    if (!userId) return;
    const draftText = displayText(content);
    const draft = { draftText, draftContent: escapeHTML(draftText), draftContents: content };
    if (draftText) setConversationExtInfoToDb(conversationId, { ...draft, needConfirmMsg }, userId);
    else deleteConversationExtInfoFromDb(conversationId, userId);
    Event.$emit("updatechatItemDraft", { conversationId, ...draft });
  }

  return { readDraft, updateConversationDraft };
}
