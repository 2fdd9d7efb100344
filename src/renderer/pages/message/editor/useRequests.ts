/*
 * Carries requests from the store and the event bus into the text box. Quotations and messages to
 * be written anew arrive as store values, which are watched and then reset; people to mention
 * arrive as a bus event. Each request ends in a single `insert`, which puts its pieces in the
 * place of the selection.
 */
import { onScopeDispose, watch } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { UserType } from "../../../../common/codes/user.ts";
import { embed, type Piece } from "../../../lib/content/content.ts";
import { piecesOfText, quotation } from "../../../lib/content/richText.ts";
import { isSingleConversation } from "../../../lib/conversation/rules.ts";
import { fomateName } from "../../../lib/conversation/userNames.ts";
import { Event as Bus } from "../../../lib/event.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { currentViewer } from "../../../store/viewer.ts";
import type { Box } from "./box.ts";

/** What other views put into the text box: people to mention, a quotation, a message to be written anew. */
export function useRequests(box: () => Box | undefined) {
  const store = useMessage();
  const mention = (userId: UserId, name: string): Piece => embed("atBlot", { name, userId, type: "mention" });

  watch(
    () => store.quotedMessage,
    async (message) => {
      if (!message?.richMessage) return;
      // Done before the wait for the sender's name, so that a quotation requested meanwhile is not
      // wiped out afterwards.
      store.setQuotedMessage();
      const { richMessage, sender, senderType } = message;
      const pieces = quotation(richMessage, { isTagged: senderType >= UserType.kApp });
      const viewer = currentViewer();
      // The sender is mentioned behind the quotation, except for one's own messages and in single
      // conversations.
      const isCalled = sender !== viewer.user.userId && !isSingleConversation(message);
      if (isCalled) pieces.push(mention(sender, fomateName(await userPool.getByUserId(sender), viewer)));
      box()?.insert(pieces);
    },
  );

  watch(
    () => store.reditMsgs,
    (messages) => {
      // Resetting the list below can start this watcher again; the empty list ends it here.
      if (messages.length === 0) return;
      box()?.insert(messages.flatMap(({ richMessage = [] }) => piecesOfText(richMessage)));
      store.REDIT_MSGS([]);
    },
  );

  function mentionAll(people: { userId: UserId; name: string }[]): void {
    const me = currentViewer().user.userId;
    const others = people.filter(({ userId }) => userId && userId !== me);
    // Inserting nothing would still delete the selected text, so the box is left alone when nobody
    // but the viewer was named.
    if (others.length > 0) box()?.insert(others.map(({ userId, name }) => mention(userId, name)));
  }
  Bus.$on("setAtUsers", mentionAll);
  // `$off` needs the very function given to `$on`. Without it, a closed view would go on answering
  // the event.
  onScopeDispose(() => Bus.$off("setAtUsers", mentionAll));
}
