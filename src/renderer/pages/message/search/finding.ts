import { shallowRef } from "vue";
import type { MatchedMember } from "../../../../bridge/commands/conversation.ts";
import type { ConversationInRow } from "../../../../bridge/conversation.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { getConvName } from "../../../lib/conversation/conversationNames.ts";
import {
  isGroupConversation,
  isSingleConversation,
  isWorkbenAppConversation,
} from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { offered } from "../switching/steps.ts";

export type Hit =
  | { id: string; person: UserRecord }
  /** `member`: the group was found by them, not by its name. */
  | { id: string; conversation: ConversationInRow; member?: MatchedMember };

export interface Findings {
  keyword: string;
  sections: { title: string; hits: Hit[] }[];
  /** A section was cut off. */
  hasMore: boolean;
  hasFailed: boolean;
}

/** Of each kind. One more letter is quicker than a longer list. */
const MOST = 20;

/** The client's own conversations, such as the file assistant, have their names from its language: the engine knows none. */
function helpersNamed(keyword: string): ConversationInRow[] {
  return offered(useMessage().conversations)
    .filter((entry) => !isGroupConversation(entry) && !isSingleConversation(entry))
    .filter(({ conversationId }) => !isWorkbenAppConversation(conversationId))
    .flatMap(({ conversationId }) => conversation_cache.peekConv(conversationId) ?? [])
    .filter((conversation) => getConvName(conversation).toLowerCase().includes(keyword.toLowerCase()));
}

async function find(keyword: string): Promise<Findings> {
  const { code, data } = await requestInTime("conversation/searchUserAndConver", {
    searchType: "userAndConversation",
    keyword,
    userCount: MOST + 1,
    conversationCount: MOST + 1,
    appConversationCount: MOST + 1,
  });
  const found = code === 0 ? data : {};
  const hitOf = (conversation: ConversationInRow): Hit => ({
    id: `found-${conversation.conversationId}`,
    conversation,
    member: found.conversationUserListMap?.[conversation.conversationId]?.[1],
  });
  const sections = [
    { title: t("联系人"), hits: found.users?.map((person): Hit => ({ id: `found-${person.userId}`, person })) ?? [] },
    { title: t("群聊"), hits: found.conversations?.map(hitOf) ?? [] },
    { title: t("应用"), hits: [...helpersNamed(keyword), ...(found.applicationConversationList ?? [])].map(hitOf) },
  ].filter(({ hits }) => hits.length > 0);
  return {
    keyword,
    sections: sections.map(({ title, hits }) => ({ title, hits: hits.slice(0, MOST) })),
    hasMore: sections.some(({ hits }) => hits.length > MOST),
    hasFailed: code !== 0,
  };
}

/** Asks one question at a time: letters typed meanwhile make one further question, and no answer overtakes another. */
export function useFindings(keyword: () => string) {
  const findings = shallowRef<Findings>();
  let running: Promise<void> | undefined;

  async function catchUp(): Promise<void> {
    let answer: Findings;
    do answer = await find(keyword());
    while (keyword() && keyword() !== answer.keyword);
    findings.value = keyword() ? answer : undefined;
    running = undefined;
  }

  return {
    findings,
    /** To be called when the keyword has changed. */
    search(): void {
      if (keyword()) running ??= catchUp();
      else findings.value = undefined;
    },
    /** Once the findings belong to what stands in the field. */
    settled: async (): Promise<void> => running,
  };
}
