import type { MatchedMember } from "../../../bridge/commands/conversation.ts";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { requestInTime } from "../requestInTime.ts";
import { type AppMap, filterAppsInAll } from "./apps.ts";
import { FEW, MOST, mergeData, type RankedUser, usersOf, withoutRepeats } from "./merging.ts";

/** The number of people in the first request. If fewer than `FEW.user` are found, the server's answer is awaited. */
const USERS_AT_FIRST = 7;

export interface FoundEverywhere {
  keyword: string;
  hasFailed: boolean;
  users: RankedUser[];
  conversations: ConversationInRow[];
  apps: ConversationInRow[];
  /** For groups that were found by a member: that member. */
  matchedMembers: Partial<Record<ConversationId, MatchedMember>>;
  /** Loads all found people. */
  moreUsers: () => Promise<RankedUser[]>;
}

/** `own`: conversations whose names only this window knows. */
export async function chatSearch(
  keyword: string,
  { appMap, own }: { appMap: AppMap; own: readonly ConversationInRow[] },
): Promise<FoundEverywhere> {
  const { users: near, apps, isSilent, ...local } = await chatSearchLocal(keyword, USERS_AT_FIRST);
  // If the engine has not answered the first request, there is no second one.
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

/** Empty when the server does not answer. */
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

/** People who are known on this machine. */
async function knownHere(keyword: string): Promise<RankedUser[]> {
  const { code, data } = await requestInTime("conversation/searchUserAndConver", {
    searchType: "user",
    keyword,
    userCount: MOST,
  });
  return code === 0 ? usersOf(data, MOST) : [];
}
