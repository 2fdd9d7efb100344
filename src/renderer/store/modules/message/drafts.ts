import { shallowRef } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { asLines, type Content, displayText, readContent } from "../../../lib/content/content.ts";
import {
  deleteConversationExtInfoFromDb,
  getConversationExtInfoFromDb,
  onDraftElsewhere,
  restoreConversationExtInfos,
  setConversationExtInfoToDb,
} from "../../../lib/conversation/drafts.ts";
import { Event } from "../../../lib/event.ts";
import { escapeHTML } from "../../../lib/markup.ts";
import { useUser } from "../User.ts";

export interface Draft {
  content: Content;
  /** Readers are asked to confirm the message. */
  needConfirmMsg: boolean;
}

/** Drafts of the person who is signed in, one for each conversation. */
export function draftActions() {
  /** Text that was put before a draft from outside the text box. The box that shows this draft has to add it too. */
  const givenBack = shallowRef<Draft & { conversationId: ConversationId }>();
  /** Grows when drafts were restored: text boxes then read theirs again. */
  const draftsRestored = shallowRef(0);
  /** The conversation whose draft was last changed without a text box of this window. */
  const draftElsewhere = shallowRef<{ conversationId: ConversationId; isOfThisWindow?: boolean }>();

  function readDraft(conversationId: ConversationId): Draft {
    const { userId } = useUser().currUserInfo;
    const stored = userId && getConversationExtInfoFromDb(conversationId, userId);
    if (!stored) return { content: { ops: [] }, needConfirmMsg: false };
    return { content: readContent(stored.draftContents), needConfirmMsg: stored.needConfirmMsg === true };
  }

  /** A draft without any content is removed. */
  function updateConversationDraft(conversationId: ConversationId, { content, needConfirmMsg }: Draft): void {
    const { userId } = useUser().currUserInfo;
    if (!userId) return;
    const draft = asShown(content);
    if (draft.draftText) setConversationExtInfoToDb(conversationId, { ...draft, needConfirmMsg }, userId);
    else deleteConversationExtInfoFromDb(conversationId, userId);
    Event.$emit("updatechatItemDraft", { conversationId, ...draft });
  }

  onDraftElsewhere(
    () => useUser().currUserInfo.userId,
    (conversationId) => {
      Event.$emit("updatechatItemDraft", { conversationId, ...asShown(readDraft(conversationId).content) });
      draftElsewhere.value = { conversationId };
    },
  );

  /** Puts back a message that could not be sent, before what was written since. */
  function giveBackToDraft(conversationId: ConversationId, given: Draft): void {
    const draft = readDraft(conversationId);
    updateConversationDraft(conversationId, {
      content: { ops: [...asLines(given.content).ops, ...draft.content.ops] },
      needConfirmMsg: draft.needConfirmMsg || given.needConfirmMsg,
    });
    givenBack.value = { ...given, conversationId };
  }

  async function restoreDrafts(): Promise<void> {
    const { userId } = useUser().currUserInfo;
    const restored = userId ? await restoreConversationExtInfos(userId) : [];
    for (const id of restored) updateConversationDraft(id, readDraft(id));
    if (restored.length > 0) draftsRestored.value += 1;
  }

  return {
    readDraft,
    updateConversationDraft,
    giveBackToDraft,
    givenBack,
    restoreDrafts,
    draftsRestored,
    draftElsewhere,
  };
}

function asShown(content: Content) {
  const draftText = displayText(content);
  return { draftText, draftContent: escapeHTML(draftText), draftContents: content };
}
