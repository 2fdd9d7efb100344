import type { Point } from "../../../bridge/geometry.ts";
import { type NodeConfig, NodeKind } from "../../lib/directory/nodes.ts";

/** A row of a tree at this moment. Each drawing makes new objects; rows are compared by `path`. */
export interface TreeNode {
  readonly config: NodeConfig;
  /** The ids from the top row to this one, joined by "/". */
  readonly path: string;
  readonly parent?: TreeNode;
  /** 0 at the top. */
  readonly level: number;
  readonly isOpen: boolean;
  /** Absent until they have been read. */
  readonly children?: readonly NodeConfig[];
  /** Set for a row that only says that its folder is being loaded or has failed. */
  readonly note?: Note;
}

export type Note = "loading" | "failed";

/** Events of a tree. */
export interface TreeEvents {
  /** Another row is highlighted. */
  select: [node: TreeNode | undefined];
  /** Any click on a row, or Enter. */
  choose: [node: TreeNode, isByKey: boolean];
  /** A double click, or Enter on a row that has nothing below it. */
  open: [node: TreeNode];
  /** A tick is wanted, or no longer: the host decides, and changes `picks`. */
  check: [node: TreeNode];
  /** `at`: the position for the menu when it was opened by a key. */
  menu: [node: TreeNode, at?: Point];
}

/** The state of a folder, which is kept while it is out of sight. */
export interface Folder {
  isOpen: boolean;
  children?: readonly NodeConfig[];
  note?: Note;
}

/** The path of the folder above the top rows. It has no row. */
export const TOP = "";

const NOTE: NodeConfig = { nodeId: "note", type: NodeKind.loading, name: "", size: 29, isLeaf: true };

export const pathOf = ({ nodeId }: NodeConfig, above: string): string =>
  above === TOP ? nodeId : `${above}/${nodeId}`;

/** All rows, in order, including those that are scrolled out of sight. */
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

/** Rows that cannot be highlighted. */
export const isFixed = ({ config: { type } }: TreeNode): boolean => type === NodeKind.line || type === NodeKind.loading;
