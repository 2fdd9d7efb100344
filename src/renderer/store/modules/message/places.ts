import type { ConversationId } from "../../../../bridge/ids.ts";
import { conversationSortFun } from "../../../lib/conversation/order.ts";
import { type ConversationEntry, type ConversationLists, type ListName, listNames } from "./state.ts";

export interface Place {
  list: ListName;
  entry: ConversationEntry;
}

/** Keeps the lists sorted, and each conversation in one list at most. */
export function conversationPlaces(state: ConversationLists) {
  const places = new Map<ConversationId, Place>();
  let known: Partial<ConversationLists> = {};

  /** The lists may have been replaced by the state of another window. */
  function current(): Map<ConversationId, Place> {
    if (listNames.every((name) => state[name] === known[name])) return places;
    places.clear();
    known = {};
    for (const list of listNames) {
      known[list] = state[list];
      for (const entry of state[list]) places.set(entry.conversationId, { list, entry });
    }
    return places;
  }

  /**
   * Moves conversations. Those without a new place are removed. The work depends on the number of changes, not on the
   * length of the lists.
   */
  function move(changes: Iterable<readonly [ConversationId, Place | undefined]>): void {
    const oldPlaces = current();
    const drafts = new Map<ListName, ConversationEntry[]>();
    const draftOf = (name: ListName) => {
      const draft = drafts.get(name) ?? [...state[name]];
      drafts.set(name, draft);
      return draft;
    };
    for (const [id, place] of changes) {
      const old = oldPlaces.get(id);
      const at = old ? draftOf(old.list).indexOf(old.entry) : -1;
      if (old && old.list === place?.list && conversationSortFun(old.entry, place.entry) === 0) {
        draftOf(old.list)[at] = place.entry;
      } else {
        if (old) draftOf(old.list).splice(at, 1);
        if (place) insert(draftOf(place.list), place.entry);
      }
      if (place) oldPlaces.set(id, place);
      else oldPlaces.delete(id);
    }
    for (const [name, draft] of drafts) {
      known[name] = draft;
      state[name] = draft;
    }
  }

  return {
    move,

    entryOf: (id: ConversationId): ConversationEntry | undefined => current().get(id)?.entry,

    setList(name: ListName, entries: ConversationEntry[]): void {
      const oldPlaces = current();
      const elsewhere = entries.filter(({ conversationId: id }) => (oldPlaces.get(id)?.list ?? name) !== name);
      move(elsewhere.map(({ conversationId }) => [conversationId, undefined]));
      state[name] = entries.sort(conversationSortFun);
    },
  };
}

/** Inserts before entries with the same time: what has just happened is the newest. */
function insert(list: ConversationEntry[], entry: ConversationEntry): void {
  let [from, to] = [0, list.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (conversationSortFun(list[middle]!, entry) < 0) from = middle + 1;
    else to = middle;
  }
  list.splice(from, 0, entry);
}
