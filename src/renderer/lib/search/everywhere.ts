import type { MatchedMember } from "../../../bridge/commands/conversation.ts";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { requestInTime } from "../requestInTime.ts";
import { type AppMap, filterAppsInAll } from "./apps.ts";
import { FEW, MOST, mergeData, type RankedUser, usersOf, withoutRepeats } from "./merging.ts";

/** Asked for at first. With fewer than `FEW.user` the server is waited for. */
const USERS_AT_FIRST = 7;

export interface FoundEverywhere {
  keyword: string;
  hasFailed: boolean;
  users: RankedUser[];
  conversations: ConversationInRow[];
  apps: ConversationInRow[];
  /** Of groups that were found by a member. */
  matchedMembers: Partial<Record<ConversationId, MatchedMember>>;
  /** All people, for whoever wants to see more than the first. */
  moreUsers: () => Promise<RankedUser[]>;
}

/** `own`: conversations that only this window knows by name. */
export async function chatSearch(
  keyword: string,
  { appMap, own }: { appMap: AppMap; own: readonly ConversationInRow[] },
): Promise<FoundEverywhere> {
  const { users: near, apps, isSilent, ...local } = await chatSearchLocal(keyword, USERS_AT_FIRST);
  // Nobody waits twice for an engine that does not answer.
  const far = isSilent ? Promise.resolve([]) : chatSearchServer(keyword);
  const isFar = near.length < FEW.user;
  const users = isFar ? mergeData(near, await far) : near;
  return {
    keyword,
    ...local,
    users,
    apps: await filterAppsInAll(withoutRepeats([...own, ...apps]), keyword, appMap),
    moreUsers: async () => {
      if (isFar) return users;
      const added = await far;
      return added.length > 0 ? mergeData(users.slice(0, FEW.user), added) : mergeData(await knownHere(keyword), users);
    },
  };
}

async function chatSearchLocal(keyword: string, userCount: number) {
  const { code, data } = await requestInTime("conversation/searchUserAndConver", {
    searchType: "userAndConversation",
    keyword,
    userCount,
    conversationCount: MOST,
    appConversationCount: MOST,
  });
  const found = code === 0 ? data : {};
  const members = Object.entries(found.conversationUserListMap ?? {}).map(([id, [, member]]) => [id, member]);
  return {
    hasFailed: code !== 0,
    isSilent: code === UNREACHABLE,
    users: usersOf(found, userCount),
    conversations: found.conversations ?? [],
    apps: found.applicationConversationList ?? [],
    matchedMembers: Object.fromEntries(members),
  };
}

/** Nobody, when it does not answer. */
async function chatSearchServer(keyword: string): Promise<RankedUser[]> {
  const { code, data } = await requestInTime("conversation/searchUserAndConver", {
    searchType: "server",
    keyword,
    serverSearchType: 1,
    userCount: MOST,
    conversationCount: 0,
    appConversationCount: 0,
  });
  return code === 0 ? usersOf(data, MOST) : [];
}

/** Without the server. */
async function knownHere(keyword: string): Promise<RankedUser[]> {
  const { code, data } = await requestInTime("conversation/searchUserAndConver", {
    searchType: "user",
    keyword,
    userCount: MOST,
  });
  return code === 0 ? usersOf(data, MOST) : [];
}
