import { onScopeDispose, ref, shallowRef, watch } from "vue";
import type { DataOf } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { usePushes } from "../../lib/listening.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { type Condition, searchFor } from "./conditions.ts";

export type FoundHistory = DataOf<"conversation/searchUserAndConver">;

export interface Finding {
  /** A new list with each answer. */
  conditions: readonly Condition[];
  found: FoundHistory;
}

/** A quick answer takes the place of the last one without a word in between. */
const PATIENCE_MS = 200;

/** What the conditions have found. Only the latest question counts. */
export function useFinding(conditions: () => readonly Condition[]) {
  /** None as long as nothing is looked for. */
  const finding = shallowRef<Finding>();
  const isWaiting = ref(false);
  const hasFailed = ref(false);
  let patience: ReturnType<typeof setTimeout> | undefined;

  async function find(): Promise<void> {
    const asked = conditions();
    answered(false);
    if (asked.length === 0) {
      finding.value = undefined;
      return;
    }
    patience = setTimeout(() => {
      isWaiting.value = true;
    }, PATIENCE_MS);
    const { code, data } = await requestInTime("conversation/searchUserAndConver", searchFor(asked, Date.now()));
    if (asked !== conditions()) return;
    answered(code !== 0);
    finding.value = { conditions: [...asked], found: code === 0 ? data : {} };
  }

  function answered(isFailure: boolean): void {
    clearTimeout(patience);
    isWaiting.value = false;
    hasFailed.value = isFailure;
  }

  watch(conditions, find);

  function drop(isGone: (hit: PageMessage) => boolean): void {
    if (finding.value) finding.value = { ...finding.value, found: without(finding.value.found, isGone) };
  }
  usePushes(({ eventName, eventData }) => {
    if (eventName === "message/didRevoked") {
      drop((hit) => eventData.messages.some(({ messageId }) => messageId === hit.messageId));
    }
    if (eventName === "message/didDelete") drop(({ messageId }) => eventData.messageIds.includes(messageId));
    if (eventName === "conversation/batchMessagesDidDelete") {
      drop(({ conversationId }) => conversationId === eventData.conversationId);
    }
  });
  onScopeDispose(() => clearTimeout(patience));
  return { finding, isWaiting, hasFailed, findAgain: find };
}

function without(found: FoundHistory, isGone: (hit: PageMessage) => boolean): FoundHistory {
  const { messageConversations = [], conversationToMessageList = [] } = found;
  const groups = messageConversations
    .map((conversation, at) => ({
      conversation,
      hits: (conversationToMessageList[at] ?? []).filter((hit) => !isGone(hit)),
    }))
    .filter(({ hits }) => hits.length > 0);
  return {
    ...found,
    messageConversations: groups.map(({ conversation }) => conversation),
    conversationToMessageList: groups.map(({ hits }) => hits),
  };
}
