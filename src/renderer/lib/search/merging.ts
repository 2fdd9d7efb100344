import type { FoundUser } from "../../../bridge/commands/conversation.ts";
import type { DataOf } from "../../../bridge/native.ts";

type Found = { userId?: string; conversationId?: string };

/** How many entries of each group are shown at first. */
export const FEW = { user: 3, conv: 5, app: 5 };
/** The limit for each group. */
export const MOST = 200;

/**
 * Adds the server's results to a list. The server puts the best ones last, so its list is read from the end. If there
 * is nothing to add it to, it is used as it is.
 */
export function mergeData<Item extends Found>(base: readonly Item[], extra: readonly Item[], limit = MOST): Item[] {
  if (base.length === 0) return [...extra];
  const merged = [...base];
  const known = new Set(base.map(idOf));
  for (const item of extra.toReversed()) {
    if (merged.length >= limit) break;
    if (known.has(idOf(item))) continue;
    known.add(idOf(item));
    merged.push(item);
  }
  return merged;
}

/** `frequence`: how often the two are in contact. */
export type RankedUser = FoundUser & { frequence?: number };

export function usersOf(
  { users = [], matchItem = [] }: Pick<DataOf<"conversation/searchUserAndConver">, "users" | "matchItem">,
  most: number,
): RankedUser[] {
  const frequences = new Map(matchItem.map(({ userId, frequence }) => [userId, frequence]));
  return withoutRepeats(users.slice(0, most)).map((user) => ({ ...user, frequence: frequences.get(user.userId) }));
}

export function withoutRepeats<Item extends Found>(items: readonly Item[]): Item[] {
  const known = new Set<string>();
  return items.filter((item) => !known.has(idOf(item)) && known.add(idOf(item)));
}

const idOf = ({ userId, conversationId }: Found): string => userId ?? conversationId ?? "";
