import type { ConversationId } from "../../../bridge/ids.ts";
import { joined, objectionTo } from "../../lib/content/content.ts";
import { isGroupConversation } from "../../lib/conversation/rules.ts";
import { useMessage } from "../modules/Message.ts";

/** What somebody has written without a text box. */
export interface Written {
  /** Each was ended with the key that sends. */
  messages: string[];
  rest: string;
}

/** The key that sends chooses somebody from a list behind this, which only the text box has. */
const BEGUN_MENTION = /@\S*$/;

/** For somebody who has pressed Enter in the text box and left it before everything was ready. */
export const sendDraft = (id: ConversationId): void => addToChat(id, { messages: [""], rest: "" });

/**
 * Does with the text what the conversation's text box would have done: adds it to the draft, and sends what was ended.
 */
export function addToChat(id: ConversationId, { messages, rest }: Written): void {
  const store = useMessage();
  let { content, needConfirmMsg } = store.readDraft(id);
  for (const text of messages) {
    const written = joined(content, [{ insert: text }]);
    const isMention = isGroupConversation({ conversationId: id }) && BEGUN_MENTION.test(text);
    if (text === "" && objectionTo(written)) continue;
    if (isMention || objectionTo(written)) {
      content = joined(content, [{ insert: `${text}\n\n` }]); // the last line break is that of the content
      continue;
    }
    // In this order nothing is lost or sent twice if the program ends now.
    store.updateConversationDraft(id, { content: { ops: [] }, needConfirmMsg: false });
    store.deliver(id, { content: written, needConfirmMsg });
    content = { ops: [] };
    needConfirmMsg = false;
  }
  store.updateConversationDraft(id, { content: rest ? joined(content, [{ insert: rest }]) : content, needConfirmMsg });
  store.draftElsewhere = { conversationId: id, isOfThisWindow: true };
}
