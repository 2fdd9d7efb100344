import type { ConversationEntry } from "../modules/message/state.ts";

type Entry = Pick<ConversationEntry, "unreadCount" | "isBlocked">;

/** The first unread conversation. Muted ones only count if there is no other, and then the last one is taken. */
export function firstUnread<Some extends Entry>(entries: readonly Some[]): Some | undefined {
  const unread = entries.filter(({ unreadCount }) => unreadCount > 0);
  return unread.find(({ isBlocked }) => !isBlocked) ?? unread.at(-1);
}

/** All other entries in the order in which one meets them going round the list from this place. */
export function roundFrom<Some>(entries: readonly Some[], place: number, direction: -1 | 1): Some[] {
  const others = [...entries.slice(place + 1), ...entries.slice(0, Math.max(place, 0))];
  return direction === 1 ? others : others.reverse();
}
