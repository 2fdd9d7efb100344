import { type NodeConfig, NodeKind } from "../../lib/directory/nodes.ts";

/** A row of a tree, as it is at the moment. The next drawing makes new ones: `path` tells which is the same. */
export interface TreeNode {
  readonly config: NodeConfig;
  /** The own ids from the top down to this one, joined by "/". */
  readonly path: string;
  readonly parent?: TreeNode;
  /** 0 at the top. */
  readonly level: number;
  readonly isOpen: boolean;
  /** Nothing: not read yet. */
  readonly children?: readonly NodeConfig[];
  /** Such a row stands below a folder that has no others yet, or could not be read. */
  readonly note?: Note;
}

export type Note = "loading" | "failed";

/** What a tree remembers of a folder, whether it is in sight or not. */
export interface Folder {
  isOpen: boolean;
  children?: readonly NodeConfig[];
  note?: Note;
}

/** The path of the folder that holds the top rows. It has no row itself. */
export const TOP = "";

const NOTE: NodeConfig = { nodeId: "note", type: NodeKind.loading, name: "", size: 29, isLeaf: true };

export const pathOf = ({ nodeId }: NodeConfig, above: string): string =>
  above === TOP ? nodeId : `${above}/${nodeId}`;

/** All rows that can be scrolled to, in order. */
export function rowsOf(folders: ReadonlyMap<string, Folder>): TreeNode[] {
  const rows: TreeNode[] = [];
  function addBelow(above: string, parent?: TreeNode): void {
    const { note, children = [] } = folders.get(above) ?? {};
    const level = parent ? parent.level + 1 : 0;
    if (note) rows.push({ config: NOTE, path: pathOf(NOTE, above), parent, level, isOpen: false, note });
    for (const config of children) {
      const path = pathOf(config, above);
      const folder = config.isLeaf ? undefined : folders.get(path);
      const isOpen = !config.isLeaf && (folder?.isOpen ?? config.flat ?? false);
      const node = { config, path, parent, level, isOpen, children: folder?.children };
      rows.push(node);
      if (isOpen) addBelow(path, node);
    }
  }
  addBelow(TOP);
  return rows;
}

/** Keys and highlight pass them by. */
export const isFixed = ({ config: { type } }: TreeNode): boolean => type === NodeKind.line || type === NodeKind.loading;
