import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { ConversationStatusEnum } from "../../../../common/codes/conversation.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { isExternalConv, isHiddenAppConversation, isOutterConv } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { createTemplateConversation } from "../../../lib/templateConversation.ts";
import { conversationPlaces, type Place } from "./places.ts";
import type { ListName, MessageState } from "./state.ts";

export type ListMutations = ReturnType<typeof listMutations>;

/** The full record is put into the cache first, because a row reads it as soon as its entry has changed. */
export function listMutations(state: MessageState) {
  const places = conversationPlaces(state);

  /** Replaces one list. */
  function SET_CONVERSATIONS({
    conversationKey,
    conversations,
  }: {
    conversationKey: ListName;
    conversations: ConversationRecord[];
  }): void {
    places.setList(
      conversationKey,
      conversations.map((record) => keep(record).entry),
    );
  }

  /** Applies conversations that the engine has pushed. */
  function UPDATE_CONVERSATIONS({ conversations }: { conversations: ConversationRecord[] }): void {
    const changes = new Map<ConversationId, Place | undefined>();
    for (const record of conversations) {
      const { conversationId: id, status } = record;
      const isListed = places.entryOf(id) !== undefined;
      const isGone =
        status === ConversationStatusEnum.kConversationInactiveStatus ||
        (status === ConversationStatusEnum.kConversationDeadStatus && !isListed);
      changes.set(id, isGone ? undefined : keep(record));
      if (!isGone) continue;
      // It was removed from the list in another client: whoever reads or writes in it here can go on.
      if (id === state.currentConversationId) keep(record);
      else conversation_cache.deleteConv(id);
    }
    places.move(changes);
  }

  /** Also adds a conversation that was removed from the lists and is opened again. */
  function ADD_OR_UPDATE_CONVERSATION(record: ConversationRecord): void {
    places.move([[record.conversationId, keep(record)]]);
  }

  function REMOVE_CONVERSATION(id: ConversationId): void {
    conversation_cache.deleteConv(id);
    lastMessageCache.deleteWithConvId(id);
    places.move([[id, undefined]]);
    if (id === state.currentConversationId) state.currentConversationId = "";
  }

  /** Changes fields that only this client knows, and redraws the row. */
  function beforeUpdateConvKvs({
    conversationId,
    kvs,
  }: {
    conversationId: ConversationId;
    kvs: Partial<ConversationRecord>;
  }): void {
    const record = conversation_cache.updateConvKvs(conversationId, kvs);
    if (record) UPDATE_TEMP_CONVERSATION(record);
  }

  /** Redraws the row of a conversation whose record in the cache has changed. */
  function UPDATE_TEMP_CONVERSATION(record: ConversationRecord): void {
    if (places.entryOf(record.conversationId)) places.move([[record.conversationId, placeFor(record)]]);
  }

  return {
    entryOf: places.entryOf,
    SET_CONVERSATIONS,
    UPDATE_CONVERSATIONS,
    ADD_OR_UPDATE_CONVERSATION,
    REMOVE_CONVERSATION,
    beforeUpdateConvKvs,
    UPDATE_TEMP_CONVERSATION,
  };
}

/** Fields that only pages know are kept in the new record. */
function keep(record: ConversationRecord): Place {
  if (!conversation_cache.updateConvKvs(record.conversationId, record)) conversation_cache.setConv(record);
  return placeFor(record);
}

function placeFor(record: ConversationRecord): Place {
  return { list: listOf(record), entry: createTemplateConversation(record) };
}

export function listOf(record: ConversationRecord): ListName {
  if (isHiddenAppConversation(record)) return "hiddenAppConvs";
  return isExternalConv(record) && !isOutterConv(record) ? "outerconvs" : "conversations";
}
