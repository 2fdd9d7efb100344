/**
 * An object to look something up by ids that come from other people. A usual one would answer "constructor" with what
 * every object inherits.
 */
export function byId<Value>(entries: Iterable<readonly [string, Value]> = []): Record<string, Value> {
  const table: Record<string, Value> = Object.create(null);
  for (const [id, value] of entries) table[id] = value;
  return table;
}
