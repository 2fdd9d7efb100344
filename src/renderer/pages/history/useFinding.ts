import { onScopeDispose, ref, shallowRef, watch } from "vue";
import type { PlaceSearch } from "../../../bridge/commands/conversation.ts";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import type { DataOf } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { usePushes } from "../../lib/listening.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { type Condition, searchFor } from "./conditions.ts";

/** The messages found in a conversation. */
export interface HitGroup {
  conversation: ConversationInRow;
  /** The newest ones. */
  hits: PageMessage[];
  /** The number of all hits, once they are counted. */
  count: number | undefined;
}

export interface Found extends Pick<Answer, "conversations" | "applicationConversationList" | "hasMorePlaces"> {
  groups: readonly HitGroup[];
  /** Further conversations with hits, and their numbers. */
  others: ReadonlyMap<ConversationId, number>;
}

type Answer = DataOf<"conversation/searchUserAndConver">;

export interface Finding {
  /** The conditions of this answer. A new array for each answer. */
  conditions: readonly Condition[];
  found: Found;
}

/** Only a slower answer shows that something is being loaded. */
const PATIENCE_MS = 200;
/** Counting starts after this pause, so that it does not delay the next search. */
const REST_BEFORE_COUNTING_MS = 150;
const GROUPS_AT_ONCE = 50;

const groupsIn = ({ messageConversations = [], conversationToMessageList = [], hasMoreMessages }: Answer): HitGroup[] =>
  messageConversations.map((conversation, at) => {
    const hits = conversationToMessageList[at] ?? [];
    return { conversation, hits, count: hasMoreMessages ? undefined : hits.length };
  });

/** The results of the search. Only the answer to the latest request is used. */
export function useFinding(conditions: () => readonly Condition[]) {
  /** Nothing without conditions. */
  const finding = shallowRef<Finding>();
  const isWaiting = ref(false);
  const hasFailed = ref(false);
  /** Further hits could not be loaded. */
  const isCutOff = ref(false);
  let question: PlaceSearch | undefined;
  let patience: ReturnType<typeof setTimeout> | undefined;

  async function find(): Promise<void> {
    const asked = conditions();
    answered(false);
    isCutOff.value = false;
    if (asked.length === 0) {
      finding.value = undefined;
      return;
    }
    patience = setTimeout(() => {
      isWaiting.value = true;
    }, PATIENCE_MS);
    const search = searchFor(asked, Date.now());
    const { code, data } = await requestInTime("conversation/searchUserAndConver", search);
    if (asked !== conditions()) return;
    answered(code !== 0);
    question = search;
    const answer = code === 0 ? data : {};
    finding.value = { conditions: [...asked], found: { ...answer, groups: groupsIn(answer), others: new Map() } };
    if (answer.hasMoreMessages) count();
  }

  function answered(isFailure: boolean): void {
    clearTimeout(patience);
    isWaiting.value = false;
    hasFailed.value = isFailure;
  }

  watch(conditions, find);

  function change(next: (found: Found) => Partial<Found>): void {
    if (finding.value)
      finding.value = { ...finding.value, found: { ...finding.value.found, ...next(finding.value.found) } };
  }

  /** Separate, because counting takes longer than finding the newest hits. */
  async function count(): Promise<void> {
    const [asked, wanted] = [question!, conditions()];
    await new Promise((resolve) => setTimeout(resolve, REST_BEFORE_COUNTING_MS));
    if (asked !== question || wanted !== conditions()) return;
    const { code, data } = await requestInTime("conversation/countHistory", asked);
    if (asked !== question) return;
    isCutOff.value = code !== 0;
    if (code !== 0) return;
    const others = new Map(data.counts.map(({ conversationId, count }) => [conversationId, count]));
    change(({ groups }) => ({
      groups: groups.map((group) => {
        const id = group.conversation.conversationId;
        const known = Math.max(others.get(id) ?? 0, group.hits.length);
        others.delete(id);
        return { ...group, count: known };
      }),
      others,
    }));
  }

  async function ask(
    more: Pick<PlaceSearch, "conversationIds" | "olderThan" | "placesFrom">,
  ): Promise<Answer | undefined> {
    const asked = question!;
    const { code, data } = await requestInTime("conversation/searchUserAndConver", { ...asked, ...more });
    if (asked !== question) return undefined;
    isCutOff.value = code !== 0;
    return code === 0 ? data : undefined;
  }

  /** Loads the next conversations that were found themselves. */
  async function readPlaces(): Promise<void> {
    const { conversations = [], applicationConversationList: apps = [] } = finding.value?.found ?? {};
    const answer = await ask({ placesFrom: conversations.length + apps.length });
    if (!answer) return;
    // A conversation with a new message has moved up meanwhile, and others down.
    const known = new Set([...conversations, ...apps].map(({ conversationId }) => conversationId));
    const added = (list: ConversationInRow[] = []) => list.filter(({ conversationId }) => !known.has(conversationId));
    change(() => ({
      conversations: [...conversations, ...added(answer.conversations)],
      applicationConversationList: [...apps, ...added(answer.applicationConversationList)],
      hasMorePlaces: answer.hasMorePlaces,
    }));
  }

  /** Loads older hits of a conversation. */
  async function readOn({ conversation, hits: listed }: HitGroup): Promise<void> {
    const id = conversation.conversationId;
    const answer = await ask({ conversationIds: [id], olderThan: listed.at(-1)?.messageId });
    if (!answer) return;
    const older = answer.conversationToMessageList?.flat() ?? [];
    change(({ groups }) => ({
      groups: groups.map((group) => {
        if (group.conversation.conversationId !== id) return group;
        const known = new Set(group.hits.map(({ messageId }) => messageId));
        const hits = [...group.hits, ...older.filter(({ messageId }) => !known.has(messageId))];
        // Some messages may have been deleted since the count.
        return { ...group, hits, count: answer.hasMoreMessages ? group.count : hits.length };
      }),
    }));
  }

  /** Loads the conversations with the next hits. */
  async function readFurther(): Promise<void> {
    const next = [...(finding.value?.found.others.keys() ?? [])].slice(0, GROUPS_AT_ONCE);
    const answer = await ask({ conversationIds: next });
    if (!answer) return;
    change(({ groups, others }) => {
      const listed = new Set(groups.map(({ conversation }) => conversation.conversationId));
      const added = groupsIn(answer).filter(({ conversation }) => !listed.has(conversation.conversationId));
      const left = new Map(others);
      // Requested conversations that are missing have no hits any more, unless the answer was cut off.
      const done = answer.hasMoreMessages ? added.map(({ conversation }) => conversation.conversationId) : next;
      for (const id of done) left.delete(id);
      const counted = added.map((group) => {
        const count = others.get(group.conversation.conversationId) ?? group.hits.length;
        return { ...group, count: group.count ?? Math.max(count, group.hits.length) };
      });
      return { groups: [...groups, ...counted], others: left };
    });
  }

  function drop(isGone: (hit: PageMessage) => boolean): void {
    change(({ groups }) => ({
      groups: groups
        .map((group) => {
          const hits = group.hits.filter((hit) => !isGone(hit));
          return { ...group, hits, count: group.count && group.count - group.hits.length + hits.length };
        })
        .filter(({ hits, count }) => hits.length > 0 || count),
    }));
  }
  usePushes(({ eventName, eventData }) => {
    if (eventName === "message/didRevoked") {
      drop((hit) => eventData.messages.some(({ messageId }) => messageId === hit.messageId));
    }
    if (eventName === "message/didDelete") drop(({ messageId }) => eventData.messageIds.includes(messageId));
    if (eventName === "conversation/batchMessagesDidDelete") {
      const isElsewhere = (id: ConversationId) => id !== eventData.conversationId;
      change(({ groups, others }) => ({
        groups: groups.filter(({ conversation }) => isElsewhere(conversation.conversationId)),
        others: new Map([...others].filter(([id]) => isElsewhere(id))),
      }));
    }
  });
  onScopeDispose(() => clearTimeout(patience));

  /** Loads again after a failure. */
  function tryAgain(): void {
    isCutOff.value = false;
    if (finding.value?.found.groups.some((group) => group.count === undefined)) count();
  }
  return { finding, isWaiting, hasFailed, findAgain: find, isCutOff, readPlaces, readOn, readFurther, tryAgain };
}
