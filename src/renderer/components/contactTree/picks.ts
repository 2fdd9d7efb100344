import { computed, shallowReactive } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { NodeConfig } from "../../lib/directory/nodes.ts";
import { nodeId } from "../../lib/search/directory.ts";
import type { TreeNode } from "./node.ts";

export type Pickable = NonNullable<NodeConfig["record"]>;
export type TickState = "none" | "partial" | "all";

/**
 * What is ticked. A host makes one and gives it to all its trees. Ticks belong to people, not to rows: whoever stands
 * in three departments is one pick. Each row hears of its own tick alone, however many change.
 */
export class Picks {
  readonly #picked = shallowReactive(new Map<string, Pickable>());
  readonly #disabled = shallowReactive(new Set<string>());
  /** Of each person picked, all departments they are below. */
  readonly #departments = new Map<string, Set<string>>();
  /** How many people picked are below a department. */
  readonly #below = shallowReactive(new Map<string, number>());
  readonly #list = computed(() => [...this.#picked.values()]);

  /** In the order added. */
  get list(): readonly Pickable[] {
    return this.#list.value;
  }

  /** Whoever is picked already keeps the place. Resolves when the departments know of it too. */
  async add(records: readonly Pickable[]): Promise<void> {
    const userIds: UserId[] = [];
    for (const record of records) {
      const id = nodeId(record);
      if (this.#picked.has(id)) continue;
      this.#picked.set(id, record);
      if ("userId" in record) userIds.push(record.userId);
    }
    if (userIds.length === 0) return;
    const { code, data } = await request("profile/getAllDepartmentIdPaths", { userIds });
    if (code !== 0) return;
    const changes = new Map<string, number>();
    for (const id of userIds) {
      if (!this.#picked.has(id) || this.#departments.has(id)) continue;
      const departments = new Set(data[id]?.flatMap((path) => path.split("/").slice(0, -1)));
      this.#departments.set(id, departments);
      for (const department of departments) changes.set(department, (changes.get(department) ?? 0) + 1);
    }
    this.#count(changes);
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

  /** Their ticks cannot be changed by hand. */
  disable(ids: Iterable<string>): void {
    for (const id of ids) this.#disabled.add(id);
  }

  isDisabled(id: string): boolean {
    return this.#disabled.has(id);
  }

  /** Of a department: whether the people below it are picked. "all" needs its `memberCount`. */
  stateOf({ config, memberCount }: Pick<TreeNode, "config" | "memberCount">): TickState {
    const id = config.record ? nodeId(config.record) : config.nodeId;
    if (this.#picked.has(id)) return "all";
    const below = this.#below.get(id) ?? 0;
    if (below === 0) return "none";
    return memberCount && below >= memberCount ? "all" : "partial";
  }

  #drop(ids: readonly string[]): void {
    const changes = new Map<string, number>();
    for (const id of ids) {
      if (!this.#picked.delete(id)) continue;
      for (const department of this.#departments.get(id) ?? [])
        changes.set(department, (changes.get(department) ?? 0) - 1);
      this.#departments.delete(id);
    }
    this.#count(changes);
  }

  #count(changes: ReadonlyMap<string, number>): void {
    for (const [department, change] of changes)
      this.#below.set(department, (this.#below.get(department) ?? 0) + change);
  }
}
