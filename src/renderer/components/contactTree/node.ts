import type { Point } from "../../../bridge/geometry.ts";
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

/** What a tree tells its host. */
export interface TreeEvents {
  /** Another row is highlighted. */
  select: [node: TreeNode | undefined];
  /** Any click on a row, or Enter. */
  choose: [node: TreeNode, isByKey: boolean];
  /** A double click, or Enter on a row that has nothing below it. */
  open: [node: TreeNode];
  /** A tick is wanted, or no longer: the host decides, and changes `picks`. */
  check: [node: TreeNode];
  /** `at`: where the menu belongs when it was asked for with a key. */
  menu: [node: TreeNode, at?: Point];
}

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
