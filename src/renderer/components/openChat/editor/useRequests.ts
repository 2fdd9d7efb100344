/*
 * Requests arrive in two ways: as values in the message store, which a watcher takes and clears,
 * or as bus events that carry their data with them. Either way they end in insertSoon, whose
 * callback makes the pieces, some of them only after a lookup.
 */
import { watch } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { UserType } from "../../../../common/codes/user.ts";
import { driveFilePiece, mentionPiece } from "../../../lib/content/embeds.ts";
import { piecesOfText, quotation } from "../../../lib/content/richText.ts";
import { isSingleConversation } from "../../../lib/conversation/rules.ts";
import { fomateName } from "../../../lib/conversation/userNames.ts";
import { useBus } from "../../../lib/listening.ts";
import { nameMentions } from "../../../lib/message/richText.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { pieceOfDocument } from "./driveCards.ts";
import type { InsertSoon } from "./useInsertions.ts";
import { piecesOfWhole, unlessRecalled } from "./wholeMessages.ts";

/** Inserts what other components request: mentions, quotations, recalled messages to edit again, chosen files. */
export function useRequests(insertSoon: InsertSoon): void {
  const store = useMessage();

  watch(
    () => store.quotedMessage,
    (message) => {
      if (!message) return;
      // Clearing the field lets a second quotation of the same message count as a change. The
      // watcher then runs once more with nothing and stops at the check above.
      store.setQuotedMessage();
      const { richMessage, sender, senderType } = message;
      if (!richMessage) return;
      insertSoon(async () => {
        // Its menu may have been open since before the message was recalled.
        if (!(await unlessRecalled(message))) return [];
        const pieces = quotation(richMessage, { isTagged: senderType >= UserType.kApp });
        const viewer = currentViewer();
        // Quoting somebody else in a group also mentions them after the quotation. One's own
        // message, or one from a single conversation, gives the quotation alone.
        if (sender === viewer.user.userId || isSingleConversation(message)) return pieces;
        return [...pieces, mentionPiece(sender, fomateName(await userPool.getByUserId(sender), viewer))];
      });
    },
  );

  watch(
    () => store.reditMsgs,
    (messages) => {
      if (messages.length === 0) return;
      store.REDIT_MSGS([]);
      // Read now, because another conversation may be open by the time the callback runs.
      const conversation = store.currentConversation;
      insertSoon(async () => {
        // The items are copied because nameMentions changes them in place, and the messages should
        // keep theirs. Two messages with 2 and 3 items become one list of 5; one without
        // richMessage adds nothing.
        const items = messages.flatMap(({ richMessage = [] }) => richMessage.map((item) => ({ ...item })));
        // Recalled messages are listed without the names of mentioned people.
        await nameMentions(items, conversation, currentViewer());
        return piecesOfText(items);
      });
    },
  );

  function mention(people: { userId: UserId; name: string }[]): void {
    const me = currentViewer().user.userId;
    // Entries without an id and the viewer are dropped, so picking only oneself inserts nothing.
    const others = people.filter(({ userId }) => userId && userId !== me);
    insertSoon(() => others.map(({ userId, name }) => mentionPiece(userId, name)));
  }
  useBus("setAtUsers", mention);
  watch(
    () => store.atUser,
    (person) => {
      if (!person) return;
      store.setAtUser();
      mention([person]);
    },
  );

  useBus("didSelectedFavoriteMsg", (message) => insertSoon(() => piecesOfWhole(message)));

  useBus("didSelectedNotaroList", (document) => insertSoon(() => [pieceOfDocument(document)]));
  useBus("didSelectedCaboraList", (file) => insertSoon(() => [driveFilePiece(file)]));
}
