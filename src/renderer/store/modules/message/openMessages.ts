import { ref, shallowRef, watch } from "vue";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { leavePlace } from "../../../lib/conversation/places.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { clearForwardMsgsBriefFromCache } from "../../../lib/messageAccess/briefs.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { processMessages, textsOf, unknownPeopleIn } from "../../../lib/messageAccess/processing.ts";
import { userPool } from "../../../lib/userPool.ts";
import { currentViewer } from "../../viewer.ts";
import { messageMutations } from "./messageList.ts";
import type { MessageState } from "./state.ts";
import { createTurns } from "./turns.ts";

export type OpenMessages = ReturnType<typeof openMessages>;

/** The messages of the open conversation, and which part of it is loaded. */
export function openMessages(state: MessageState, onListed: (messages: PageMessage[]) => void) {
  const list = messageMutations();
  const turns = createTurns();
  /** There are newer messages than those in the list. */
  const haveMoreNew = ref(false);
  /** What has come last. It is not listed while somebody reads older messages. */
  const arrivedIds = shallowRef<readonly MessageId[]>([]);
  /** Set when somebody has just written: the view then scrolls to the end. */
  const scrollToBottomAuto = ref(false);

  function change(_: unknown, left: ConversationId | ""): void {
    if (left) leavePlace(left, conversation_cache.peekConv(left)?.unreadCount ?? 0);
    turns.end();
    list.CLEAR_CURR_MESSAGES();
    clearForwardMsgsBriefFromCache();
    haveMoreNew.value = false;
    scrollToBottomAuto.value = false;
  }

  // Also runs when somebody signs out.
  watch(() => state.currentConversationId, change, { flush: "sync" });

  /**
   * Prepares messages and gives them to `commit` when it is their turn. Answers false when they cannot be had, and
   * nothing when the conversation has been left meanwhile.
   */
  function take(
    read: () => Promise<PageMessage[] | undefined>,
    commit: (messages: PageMessage[]) => void,
  ): Promise<boolean | undefined> {
    return turns.take(
      async () => {
        const records = await read();
        return records && processMessages(records, currentViewer());
      },
      (messages) => {
        if (!messages) return false;
        commit(messages);
        nameUnknownPeople(messages);
        onListed(messages.flatMap(({ uniqid = "" }) => message_cache.getMessage(uniqid) ?? []));
        return true;
      },
    );
  }

  /** Runs `act` after whatever is being handled. */
  function inTurn(act: () => void): void {
    turns.take(async () => {}, act);
  }

  /** Reads the names of mentioned people. The texts are shown before. */
  async function nameUnknownPeople(messages: PageMessage[]): Promise<void> {
    const mentioning = messages.filter((message) => unknownPeopleIn(message).length > 0);
    if (mentioning.length === 0) return;
    await userPool.getsByUserIdArr(mentioning.flatMap(unknownPeopleIn));
    const conversation = conversation_cache.getConv(mentioning[0]!.conversationId);
    // Some may have been recalled since.
    const known = mentioning.flatMap(({ uniqid = "" }) => message_cache.getMessage(uniqid) ?? []);
    const updates = known.map(async (message) => ({
      uniqid: message.uniqid ?? "",
      kvs: await textsOf(message, conversation, currentViewer()),
    }));
    list.UPDATE_MSG_KVS(await Promise.all(updates));
  }

  return {
    ...list,
    begin: turns.begin,
    take,
    inTurn,
    haveMoreNew,
    arrivedIds,
    scrollToBottomAuto,
  };
}
