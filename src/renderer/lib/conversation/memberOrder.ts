import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { type NameOrder, userDisplayName } from "./userNames.ts";

/** `od` and `jt` hold the position that the owner has given the member. */
export type MemberDisplayRecord = UserRecord & { od: number; jt: number };

const { compare } = new Intl.Collator();

interface Members {
  convid: ConversationId;
  creatorId: UserId | "";
  memberListInfo: MemberDisplayRecord[];
  hasManualDispOrder: boolean;
}

/** The members of a conversation in the order in which people see them. */
export function createMemberListInfoForDisplay(
  { convid, creatorId, memberListInfo, hasManualDispOrder }: Members,
  order: NameOrder,
): { mem: MemberDisplayRecord[]; covid: ConversationId } {
  const compareMembers = hasManualDispOrder
    ? (a: MemberDisplayRecord, b: MemberDisplayRecord) => b.od - a.od || a.jt - b.jt
    : conversationMemberSortFun(creatorId, order);
  return { mem: memberListInfo.toSorted(compareMembers), covid: convid };
}

/**
 * Sorts colleagues first, then company by company. The owner comes first, the others by the spelling of their names.
 */
export function conversationMemberSortFun(creatorId: UserId | "", order: NameOrder) {
  return (a: UserRecord, b: UserRecord): number =>
    compareExternalInfo(a, b) ||
    Number(b.userId === creatorId) - Number(a.userId === creatorId) ||
    compareName(a.py, b.py) ||
    compare(userDisplayName(a, order), userDisplayName(b, order));
}

export function compareExternalInfo(a: UserRecord, b: UserRecord): number {
  if (!a.isExternal || !b.isExternal) return Number(a.isExternal) - Number(b.isExternal);
  return compareName(getCoprName(a), getCoprName(b));
}

export function getCoprName({
  externalCompanyName,
  corpany,
}: Pick<UserRecord, "externalCompanyName" | "corpany">): string {
  return externalCompanyName || corpany?.corpShortName || corpany?.name || "";
}

/** Names in Latin letters first, missing names last. */
export function compareName(a: string, b: string): number {
  if (!a || !b) return Number(!a) - Number(!b);
  const startsWithLetter = (name: string) => /^[a-z]/i.test(name);
  return Number(startsWithLetter(b)) - Number(startsWithLetter(a)) || compare(a, b);
}

/** Sorts people who can be mentioned: the end of a syllable, letters, numbers, other characters, unreadable names. */
export function AZSortWithUser(a: Pick<UserRecord, "py" | "name">, b: Pick<UserRecord, "py" | "name">): number {
  const names = a.py && b.py ? [a.py, b.py] : [a.name, b.name];
  const [first = [], second = []] = names.map((name) => [...name.toLowerCase().trim()].map(rankOf));
  const at = first.findIndex(([kind, value], place) => {
    const other = second[place];
    return other && (kind !== other[0] || value !== other[1]);
  });
  const [[kind = 0, value = 0] = [], [otherKind = 0, otherValue = 0] = []] = [first[at], second[at]];
  return kind - otherKind || value - otherValue;
}

function rankOf(character: string): [kind: number, value: number] {
  const code = character.codePointAt(0)!;
  if (/[a-z]/.test(character)) return [0, code];
  if (/\s/.test(character)) return [-1, 0];
  if (/\d/.test(character)) return [1, Number(character)];
  return [character === "\ufffd" ? 3 : 2, code];
}
