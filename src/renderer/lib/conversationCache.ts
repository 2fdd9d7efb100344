import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId } from "../../bridge/ids.ts";

/** A share of the cache's contents. Pages pass it on without copying what is in it. */
export interface CachePart {
  id: string;
  count: number;
  /** JSON of `Entry[]`. */
  entries: Blob;
}

type Entry = [id: ConversationId, record: ConversationRecord | null];

const records = new Map<ConversationId, ConversationRecord>();

/** One after the other these tell how the cache became what it is, but for the conversations changed since. */
let parts: CachePart[] = [];
const changed = new Set<ConversationId>();

/** The full record of every conversation. Each reader gets a copy of its own. */
export const conversation_cache = {
  getConv(id: ConversationId): ConversationRecord | undefined {
    return copy(records.get(id));
  },

  /** Not a copy, and good for the moment only: groups of thousands are too large to be copied for every message. */
  peekConv: (id: ConversationId): Readonly<ConversationRecord> | undefined => records.get(id),

  setConv(record: ConversationRecord): void {
    records.set(record.conversationId, copy(record));
    changed.add(record.conversationId);
  },

  /** Answers as `peekConv` does. */
  updateConvKvs(id: ConversationId, fields: Partial<ConversationRecord>): Readonly<ConversationRecord> | undefined {
    const known = records.get(id);
    if (!known) return undefined;
    records.set(id, { ...known, ...copy(fields), conversationId: id });
    changed.add(id);
    return records.get(id);
  },

  deleteConv(id: ConversationId): void {
    if (records.delete(id)) changed.add(id);
  },

  getAllConversations: (): ConversationRecord[] => [...records.values()].map(copy),

  reset(): void {
    records.clear();
    changed.clear();
    parts = [];
  },

  /** The whole cache for other pages. Only what has changed since the last time is written anew. */
  share(): CachePart[] {
    conversation_cache.shareAhead(Number.POSITIVE_INFINITY);
    return parts;
  },

  /** Does some of the work of `share` before anybody waits for it. Whether more is left. */
  shareAhead(most: number): boolean {
    if (changed.size === 0) return false;
    const isMostlyOutdated = parts.reduce((sum, { count }) => sum + count, 0) > 2 * records.size;
    if (isMostlyOutdated) {
      parts = [];
      changed.clear();
      for (const id of records.keys()) changed.add(id);
    }
    const entries = [...changed].slice(0, most).map((id): Entry => [id, records.get(id) ?? null]);
    for (const [id] of entries) changed.delete(id);
    const text = JSON.stringify(entries);
    parts = [...parts, { id: crypto.randomUUID(), count: entries.length, entries: new Blob([text]) }];
    return changed.size > 0;
  },

  /** Becomes what another page has shared. What this page knows already is not read again. */
  async takeOver(shared: CachePart[]): Promise<void> {
    const known = parts;
    const isContinued = changed.size === 0 && known.every(({ id }, at) => id === shared[at]?.id);
    const unread = isContinued ? shared.slice(known.length) : shared;
    const texts = await Promise.all(unread.map(({ entries }) => entries.text()));
    // Emptied or taken over during the wait.
    if (parts !== known) return conversation_cache.takeOver(shared);
    if (!isContinued) conversation_cache.reset();
    for (const text of texts) {
      for (const [id, record] of JSON.parse(text) as Entry[]) {
        if (record) records.set(id, record);
        else records.delete(id);
      }
    }
    parts = shared;
  },
};

/** Several times faster than `structuredClone`, which also refuses what the store has made reactive. */
function copy<Value>(value: Value): Value {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map((item) => copy(item)) as Value;
  const result = { ...value };
  for (const key in result) result[key] = copy(result[key]);
  return result;
}
