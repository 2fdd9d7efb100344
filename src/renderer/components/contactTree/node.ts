import type { NodeConfig } from "../../lib/directory/nodes.ts";

/** A row of a tree. It stays the same object as long as the tree knows of it, whatever is read again. */
export interface TreeNode {
  config: NodeConfig;
  /** The own ids from the top down to this one, joined by "/". */
  readonly path: string;
  readonly parent?: TreeNode;
  /** 0 at the top. */
  readonly level: number;
  isOpen: boolean;
  /** Nothing: never read. */
  children?: TreeNode[];
  /** Of all people below, each counted once, where that had to be known. */
  memberCount?: number;
}
