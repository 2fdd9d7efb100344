import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { caseless } from "../../../common/caseless.ts";

/** Matches beyond this position in a long text would only surprise. */
const LONGEST_PART = 20;

type Listed = (Partial<UserRecord> & { userInfo?: Partial<UserRecord> }) | { corpShortName: string };

/** What the members of a group are called in it. */
export const nicknamesIn = (conversation?: ConversationRecord): ReadonlyMap<UserId, string> =>
  new Map(conversation?.memberList.map(({ userId, nickName }) => [userId, nickName]));

/** The texts by which each person in a list can be found. Lists of members also have lines with companies. */
export function buildKeyWordsList(
  entries: Listed[],
  conversation?: ConversationRecord,
): { key: string; userId: UserId | undefined }[] {
  const nicknames = nicknamesIn(conversation);
  return entries.flatMap((entry) => {
    if ("corpShortName" in entry) return [];
    const user = entry.userInfo ?? entry;
    const nickname = user.userId && nicknames.get(user.userId);
    const names = [user.name, user.py?.replaceAll(" ", ""), user.account, user.englishName, nickname];
    const texts = [user.description, user.remarkName, user.realName, user.unitName, user.corpany?.corpShortName];
    const key = [...names, ...texts.map((text) => text?.slice(0, LONGEST_PART))].join("");
    return [{ key, userId: user.userId }];
  });
}

/**
 * Answers a function that tells whether a key matches what was typed, by a part of it or by the sound of Chinese
 * characters.
 */
export async function loadKeySearch(): Promise<(key: string, typed: string) => boolean> {
  const { match } = await import("pinyin-pro"); // its dictionary is large
  return (key, typed) => {
    const wanted = caseless(typed);
    if (caseless(key).includes(wanted)) return true;
    if (!/[a-z]/.test(wanted)) return false;
    // Only Chinese characters are compared by sound. Latin letters were compared before, and would take the most time
    // here.
    return match(key.replace(/\P{Script=Han}+/gu, " "), wanted, { continuous: true }) !== null;
  };
}
