import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId } from "../../bridge/ids.ts";

/** All changes of the cache. Pages pass it on without copying the contents. */
export interface CacheLog {
  /** Of two logs with the same id, the longer one contains the shorter. */
  id: string;
  count: number;
  /**
   * Each line is JSON of `Entry[]`. All lines are in one blob, because every blob that is passed on costs the browser
   * memory.
   */
  lines: Blob;
}

type Entry = [id: ConversationId, record: ConversationRecord | null];

const records = new Map<ConversationId, ConversationRecord>();

let log = emptyLog();
/** The page from which the log comes may go on writing under its id. */
let isLogTakenOver = false;
/** Conversations that have changed since the log was last written. */
const changed = new Set<ConversationId>();

/** The full record of every conversation. Each reader gets a copy of its own. */
export const conversation_cache = {
  getConv(id: ConversationId): ConversationRecord | undefined {
    return copy(records.get(id));
  },

  /**
   * Not a copy, and only valid at this moment: records of large groups are too large to be copied for every message.
   */
  peekConv: (id: ConversationId): Readonly<ConversationRecord> | undefined => records.get(id),

  /** Like `peekConv` for all conversations, in no order. */
  peekAll: (): Readonly<ConversationRecord>[] => [...records.values()],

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
    log = emptyLog();
  },

  /** The whole cache for other pages. Only changes since the last time are written. */
  share(): CacheLog {
    conversation_cache.shareAhead(Number.POSITIVE_INFINITY);
    return log;
  },

  /** Writes a part of the log in advance. Answers whether more is left. */
  shareAhead(most: number): boolean {
    if (changed.size === 0) return false;
    const isMostlyOutdated = log.count > 2 * records.size;
    if (isMostlyOutdated) {
      log = emptyLog();
      changed.clear();
      for (const id of records.keys()) changed.add(id);
    }
    const entries = [...changed].slice(0, most).map((id): Entry => [id, records.get(id) ?? null]);
    for (const [id] of entries) changed.delete(id);
    log = {
      id: isLogTakenOver ? crypto.randomUUID() : log.id,
      count: log.count + entries.length,
      lines: new Blob([log.lines, `${JSON.stringify(entries)}\n`]),
    };
    isLogTakenOver = false;
    return changed.size > 0;
  },

  /** Takes over the cache of another page. What this page has read of the log already is skipped. */
  async takeOver(shared: CacheLog): Promise<void> {
    const known = log;
    const isContinued = changed.size === 0 && shared.id === known.id && shared.lines.size >= known.lines.size;
    const unread = await shared.lines.slice(isContinued ? known.lines.size : 0).text();
    // The cache was emptied or taken over in the meantime.
    if (log !== known) return conversation_cache.takeOver(shared);
    if (!isContinued) conversation_cache.reset();
    for (const line of unread.split("\n").slice(0, -1)) {
      for (const [id, record] of JSON.parse(line) as Entry[]) {
        if (record) records.set(id, record);
        else records.delete(id);
      }
    }
    log = shared;
    isLogTakenOver = true;
  },
};

function emptyLog(): CacheLog {
  return { id: crypto.randomUUID(), count: 0, lines: new Blob() };
}

/** Several times faster than `structuredClone`, which also fails for reactive objects. */
function copy<Value>(value: Value): Value {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map((item) => copy(item)) as Value;
  const result = { ...value };
  for (const key in result) result[key] = copy(result[key]);
  return result;
}
