import { computed, shallowReactive } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { currentContactApi } from "../../lib/contactApi.ts";
import type { NodeConfig } from "../../lib/directory/nodes.ts";
import { nodeId } from "../../lib/search/directory.ts";
import type { TreeNode } from "./node.ts";

export type Pickable = NonNullable<NodeConfig["record"]>;
export type TickState = "none" | "partial" | "all";
type Row = Pick<TreeNode, "config" | "children">;

/**
 * The picked people and departments. One object is shared by all trees of a picker. A person in three departments is
 * picked once. Each row only reacts to its own tick.
 */
export class Picks {
  readonly #picked = shallowReactive(new Map<string, Pickable>());
  readonly #disabled = shallowReactive(new Set<string>());
  /** For each picked person, all departments above them. */
  readonly #departments = new Map<string, ReadonlySet<string>>();
  /** For each department, the number of picked people below it. */
  readonly #below = shallowReactive(new Map<string, number>());
  /** For each department, the number of people below it, each counted once. */
  readonly #members = shallowReactive(new Map<string, number>());
  readonly #counted = new Map<string, NodeConfig>();
  readonly #list = computed(() => [...this.#picked.values()]);
  #given: readonly string[] = [];
  readonly #changes = computed(() => {
    const removed = this.#given.filter((id) => !this.#picked.has(id)).length;
    return Math.max(removed, this.#picked.size - this.#given.length + removed);
  });

  /** In the order added. */
  get list(): readonly Pickable[] {
    return this.#list.value;
  }

  /** How many choices the person has made. Replacing one pick by another counts as one. */
  get changes(): number {
    return this.#changes.value;
  }

  /** Sets what is picked at the beginning. */
  begin(records: readonly Pickable[]): Promise<void> {
    this.#given = [...new Set(records.map(nodeId))];
    return this.add(records);
  }

  /** Keeps the position of people who are picked already. Resolves when their departments are known. */
  async add(records: readonly Pickable[]): Promise<void> {
    const added = records.filter((record) => {
      const id = nodeId(record);
      return !this.#picked.has(id) && this.#picked.set(id, record);
    });
    await this.#locate(added);
  }

  /** Does not remove disabled entries. */
  remove(ids: Iterable<string>): void {
    this.#drop([...ids].filter((id) => !this.#disabled.has(id)));
  }

  /** Also removes disabled entries. */
  clear(): void {
    this.#drop([...this.#picked.keys()]);
  }

  has(id: string): boolean {
    return this.#picked.has(id);
  }

  /** Picked people below a department. */
  below(department: string): string[] {
    return [...this.#departments].flatMap(([id, departments]) => (departments.has(department) ? id : []));
  }

  /** Entries whose ticks the person cannot change. */
  disable(ids: Iterable<string>): void {
    for (const id of ids) this.#disabled.add(id);
  }

  isDisabled(id: string): boolean {
    return this.#disabled.has(id);
  }

  /**
   * The tick of a department or a group, from the people below it. Where departments are picked as a whole, use `has`.
   */
  stateOf({ config, children = [] }: Row): TickState {
    if (config.checkAllBtn) {
      const ids = children.map(({ nodeId }) => nodeId).filter((id) => !this.#disabled.has(id));
      return ids.length > 0 && ids.every((id) => this.#picked.has(id)) ? "all" : "none";
    }
    const id = config.nodeId;
    if (this.#picked.has(id)) return "all";
    const below = this.#below.get(id) ?? 0;
    if (below === 0) return "none";
    // The number is only read for rows in sight.
    if (!this.#counted.has(id)) this.#countMembers(config);
    return below >= (this.#members.get(id) ?? Number.POSITIVE_INFINITY) ? "all" : "partial";
  }

  /** To be called when people have joined or left departments. */
  async departmentsChanged(): Promise<void> {
    await Promise.all([
      this.#locate(this.list),
      ...[...this.#counted.values()].map((config) => this.#countMembers(config)),
    ]);
  }

  async #countMembers(config: NodeConfig): Promise<void> {
    this.#counted.set(config.nodeId, config);
    const count = await config.loadCount?.().catch(() => undefined);
    if (count !== undefined) this.#members.set(config.nodeId, count);
  }

  /** Finds the current departments of these people. */
  async #locate(records: readonly Pickable[]): Promise<void> {
    const userIds = records.flatMap((record): UserId[] => ("userId" in record ? [record.userId] : []));
    if (userIds.length === 0) return;
    const paths = await currentContactApi.getUserCompletePaths(userIds).catch(() => undefined);
    if (!paths) return;
    const changes = new Map<string, number>();
    for (const id of userIds.filter((id) => this.#picked.has(id))) {
      const departments = new Set(paths.get(id)?.flatMap((path) => path.split("/").slice(0, -1)));
      count(changes, this.#departments.get(id), -1);
      count(changes, departments, 1);
      this.#departments.set(id, departments);
    }
    this.#apply(changes);
  }

  #drop(ids: readonly string[]): void {
    const changes = new Map<string, number>();
    for (const id of ids) {
      this.#picked.delete(id);
      count(changes, this.#departments.get(id), -1);
      this.#departments.delete(id);
    }
    this.#apply(changes);
  }

  #apply(changes: ReadonlyMap<string, number>): void {
    for (const [id, change] of changes) this.#below.set(id, (this.#below.get(id) ?? 0) + change);
  }
}

function count(changes: Map<string, number>, departments: Iterable<string> = [], change: 1 | -1): void {
  for (const id of departments) changes.set(id, (changes.get(id) ?? 0) + change);
}
