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
 * What is ticked. A host makes one and gives it to all its trees. Ticks belong to people, not to rows: whoever stands
 * in three departments is one pick. Each row hears of its own tick alone, however many change.
 */
export class Picks {
  readonly #picked = shallowReactive(new Map<string, Pickable>());
  readonly #disabled = shallowReactive(new Set<string>());
  /** Of each person picked, all departments they are below. */
  readonly #departments = new Map<string, ReadonlySet<string>>();
  /** How many people picked are below a department. */
  readonly #below = shallowReactive(new Map<string, number>());
  /** How many people there are below a department, each counted once. */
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

  /** How many choices somebody has made. One pick in the place of another is a single choice. */
  get changes(): number {
    return this.#changes.value;
  }

  /** These are picked before anybody chooses. */
  begin(records: readonly Pickable[]): Promise<void> {
    this.#given = [...new Set(records.map(nodeId))];
    return this.add(records);
  }

  /** Whoever is picked already keeps the place. Resolves when the departments know of it too. */
  async add(records: readonly Pickable[]): Promise<void> {
    const added = records.filter((record) => {
      const id = nodeId(record);
      return !this.#picked.has(id) && this.#picked.set(id, record);
    });
    await this.#locate(added);
  }

  /** What is disabled stays as it is. */
  remove(ids: Iterable<string>): void {
    this.#drop([...ids].filter((id) => !this.#disabled.has(id)));
  }

  /** What is disabled goes too. */
  clear(): void {
    this.#drop([...this.#picked.keys()]);
  }

  has(id: string): boolean {
    return this.#picked.has(id);
  }

  /** Those picked who are below a department. */
  below(department: string): string[] {
    return [...this.#departments].flatMap(([id, departments]) => (departments.has(department) ? id : []));
  }

  /** Their ticks cannot be changed by hand. */
  disable(ids: Iterable<string>): void {
    for (const id of ids) this.#disabled.add(id);
  }

  isDisabled(id: string): boolean {
    return this.#disabled.has(id);
  }

  /** Of a department, or of a group with its people. Where departments are picked as such, `has` tells about them. */
  stateOf({ config, children = [] }: Row): TickState {
    if (config.checkAllBtn) {
      const ids = children.map(({ nodeId }) => nodeId).filter((id) => !this.#disabled.has(id));
      return ids.length > 0 && ids.every((id) => this.#picked.has(id)) ? "all" : "none";
    }
    const id = config.nodeId;
    if (this.#picked.has(id)) return "all";
    const below = this.#below.get(id) ?? 0;
    if (below === 0) return "none";
    // Only here it matters, and only for rows in sight.
    if (!this.#counted.has(id)) this.#countMembers(config);
    return below >= (this.#members.get(id) ?? Number.POSITIVE_INFINITY) ? "all" : "partial";
  }

  /** People have come into departments, or left them. */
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

  /** Counts people in the departments they are in now. */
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
