import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { caseless } from "../../../../common/caseless.ts";
import { UserType } from "../../../../common/codes/user.ts";
import { AZSortWithUser } from "../../../lib/conversation/memberOrder.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";

export type Member = Pick<UserRecord, "userId" | "name" | "py" | "userType"> & Partial<UserRecord>;

/**
 * Answers whether a Chinese name matches Latin letters: its whole transcription, or the beginnings of its syllables.
 */
export type IsSpelled = (name: string, query: string) => boolean;

interface Asked {
  query: string;
  me: UserId | undefined;
  /** What members are called in this group. */
  nicknames: ReadonlyMap<UserId, string>;
  /** False: the members keep their order. */
  isSorted: boolean;
  isSpelled: IsSpelled;
}

/** The members that a message can mention, which leaves out the writer and applications. */
export function findMembers<Someone extends Member>(
  members: readonly Someone[],
  { query, me, nicknames, isSorted, isSpelled }: Asked,
): Someone[] {
  if (query.startsWith(" ")) return [];
  const wanted = caseless(query);
  const isCalled = ({ userId, name, py, remarkName, englishName }: Someone) =>
    py.replaceAll(" ", "").startsWith(wanted) ||
    [name, remarkName, englishName, nicknames.get(userId)].some(
      (text) => text && (caseless(text).includes(wanted) || isSpelled(text, wanted)),
    );
  const found = members.filter(
    (member) => member.userId !== me && member.userType < UserType.kApp && (wanted === "" || isCalled(member)),
  );
  return isSorted ? found.sort(AZSortWithUser) : found;
}

/** In groups with other companies only administrators may mention everybody. */
export function mayMentionAll(conversation: ConversationRecord, me: UserId | undefined): boolean {
  if (!conversation.creatorId) return false;
  if (!isExternalConv(conversation) || conversation.creatorId === me) return true;
  return conversation.memberList?.some(({ userId, isAdmin }) => userId === me && isAdmin) ?? false;
}

/** The text between the last "@" and the cursor. */
export function queryIn(textBefore: string): string | undefined {
  const at = textBefore.lastIndexOf("@");
  return at < 0 ? undefined : textBefore.slice(at + 1);
}
