import { computed, shallowRef } from "vue";
import type { UserId } from "../../../../../bridge/ids.ts";
import { type BarRow, isPerson } from "./barRows.ts";

/** The selected people of the list. Titles, applications and robots cannot be selected. */
export function useSelection(rows: () => readonly BarRow[]) {
  const ids = shallowRef<ReadonlySet<UserId>>(new Set());
  /** The beginning of a range: the person chosen last without Shift. */
  const anchor = shallowRef<UserId>();

  function select(id: UserId): void {
    anchor.value = id;
    ids.value = new Set([id]);
  }

  function toggle(id: UserId): void {
    anchor.value = id;
    const next = new Set(ids.value);
    if (!next.delete(id)) next.add(id);
    ids.value = next;
  }

  /** Selects a range, in either direction. */
  function selectTo(id: UserId): void {
    const people = rows().filter(isPerson);
    const ends = [anchor.value, id].map((end) => people.findIndex(({ userId }) => userId === end));
    if (ends.includes(-1)) return;
    const range = people.slice(Math.min(...ends), Math.max(...ends) + 1);
    ids.value = new Set(range.map(({ userId }) => userId));
  }

  function clear(): void {
    anchor.value = undefined;
    ids.value = new Set();
  }

  const people = computed(() => rows().filter((row) => isPerson(row) && ids.value.has(row.userId)));
  return { ids, anchor, people, select, toggle, selectTo, clear };
}
