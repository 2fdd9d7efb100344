/** A map of limited size. The entry that was not used for the longest time is removed first. */
export class RecentMap<Key, Value> extends Map<Key, Value> {
  readonly limit: number;

  constructor(limit: number) {
    super();
    this.limit = limit;
  }

  override get(key: Key): Value | undefined {
    const value = super.get(key);
    if (value !== undefined) this.set(key, value);
    return value;
  }

  override set(key: Key, value: Value): this {
    super.delete(key);
    super.set(key, value);
    const [oldest] = this.keys();
    if (this.size > this.limit && oldest !== undefined) super.delete(oldest);
    return this;
  }
}
