/*
 * Keeps the text of the open conversation in step with its stored draft. Typing goes through write
 * to keep, which stores or deletes the draft and announces it on the event bus. A change of the
 * current conversation first settles the one being left, then loads the draft of the next. text
 * and before always belong to the same conversation, and leave relies on that.
 */
import { onScopeDispose, ref, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { Event } from "../../../lib/event.ts";
import { escapeHTML } from "../../../lib/markup.ts";
import {
  deleteConversationExtInfoFromDb,
  getConversationExtInfoFromDb,
  setConversationExtInfoToDb,
} from "../../../lib/messageTool/drafts.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

/** What is being written in the open conversation. It is kept with each letter, whatever happens to the program. */
export function useDraft() {
  const store = useMessage();
  const user = useUser();
  const text = ref("");

  const read = (id: ConversationId) => {
    const { userId } = user.currUserInfo;
    // No user, no stored record and an empty draft all come out as the empty string.
    return (userId && getConversationExtInfoFromDb(id, userId)?.draftText) || "";
  };

  function keep(conversationId: ConversationId, draftText: string): void {
    const { userId } = user.currUserInfo;
    if (!userId) return;
    const draftContent = escapeHTML(draftText);
    // An empty draft has no ops at all, not one with a lone line break.
    const draftContents = { ops: draftText ? [{ insert: `${draftText}\n` }] : [] };
    if (draftText) setConversationExtInfoToDb(conversationId, { draftContent, draftContents, draftText }, userId);
    else deleteConversationExtInfoFromDb(conversationId, userId);
    // Sent after a deletion too, with empty fields, so listeners learn that the draft is gone.
    Event.$emit("updatechatItemDraft", { conversationId, draftContent, draftContents, draftText });
  }

  // The draft as it was when the conversation was opened; leave compares with it to tell whether
  // anything new was written.
  let before = "";
  /** A conversation with a new draft goes to the top of the list once it is left. */
  function leave(id: ConversationId | ""): void {
    if (!id || text.value === before || !text.value.trim()) return;
    request("conversation/updateConversationTime", { conversationIds: [id] });
  }

  // Synchronous, so that text and before change together with the id. Later, a write for the new
  // conversation could come first and be taken for the old one's text.
  watch(
    () => store.currentConversationId,
    (id, left) => {
      // Must come before the next line, which overwrites the two values that leave compares.
      leave(left ?? "");
      before = text.value = id ? read(id) : "";
    },
    { immediate: true, flush: "sync" },
  );
  // Closing the chat changes no id, so the watcher above would miss this departure.
  onScopeDispose(() => leave(store.currentConversationId));

  return {
    text,
    write(written: string): void {
      text.value = written;
      if (store.currentConversationId) keep(store.currentConversationId, written);
    },
    /** For a conversation that may have been left meanwhile. */
    giveBack(id: ConversationId, written: string): void {
      // What comes back goes before what has been written since: "a" given back to a draft "b"
      // becomes "a", a line break, "b". Empty parts leave no blank line.
      const draft = [written, read(id)].filter(Boolean).join("\n");
      keep(id, draft);
      if (id === store.currentConversationId) text.value = draft;
    },
  };
}
