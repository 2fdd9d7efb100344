import { type ShallowRef, shallowRef, watch } from "vue";

/** Rows that are drawn and removed together. */
export interface Group<Entry> {
  /** The id of its first row. */
  key: string;
  entries: readonly Entry[];
}

const MOST_ROWS = 30;

/**
 * Divides a list into groups. Existing groups are kept when rows are added around them, so that they are not drawn
 * again.
 */
export function regroup<Entry extends { uniqid: string }>(
  entries: readonly Entry[],
  before: readonly Group<Entry>[],
): Group<Entry>[] {
  const known = new Map(before.map((group) => [group.key, group]));
  const groups: { key: string; entries: Entry[] }[] = [];
  for (const entry of entries) {
    const last = groups.at(-1);
    if (!last || last.entries.length >= MOST_ROWS || known.has(entry.uniqid)) {
      groups.push({ key: entry.uniqid, entries: [entry] });
    } else {
      last.entries.push(entry);
    }
  }
  return groups.map((group) => {
    const old = known.get(group.key);
    const isSame =
      old?.entries.length === group.entries.length && old.entries.every((e, at) => e === group.entries[at]);
    return old && isSame ? old : group;
  });
}

/** The groups of a list that changes. */
export function useGroups<Entry extends { uniqid: string }>(
  entries: () => readonly Entry[],
): Readonly<ShallowRef<readonly Group<Entry>[]>> {
  const groups = shallowRef<readonly Group<Entry>[]>([]);
  watch(
    entries,
    (now) => {
      groups.value = regroup(now, groups.value);
    },
    { immediate: true },
  );
  return groups;
}
