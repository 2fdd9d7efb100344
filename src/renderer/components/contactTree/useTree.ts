import { onScopeDispose, shallowRef } from "vue";
import type { Children, NodeConfig } from "../../lib/directory/nodes.ts";
import { logFault } from "../../lib/log.ts";
import { type Folder, pathOf, rowsOf, TOP, type TreeNode } from "./node.ts";

/** What is quicker needs no word. */
const SLOW_MS = 200;

interface KnownFolder extends Folder {
  /** Never read, or no longer true. */
  isOutdated: boolean;
  reading?: Promise<void>;
  /** Whether it may be opened is being found out. */
  isAsking?: boolean;
}

type Place = Pick<TreeNode, "path" | "config">;
type Load = NodeConfig["loadData"];
export type Tree = ReturnType<typeof useTree>;

/**
 * The rows of a tree, and what it remembers of its folders. Whatever happens only says what is open and what is
 * outdated: an open folder in sight that is outdated is read, one reading at a time.
 */
export function useTree(loadTop: () => Promise<Children>) {
  const rows = shallowRef<readonly TreeNode[]>([]);
  const top: KnownFolder = { isOpen: true, isOutdated: true };
  const folders = new Map([[TOP, top]]);
  let isGone = false;
  onScopeDispose(() => {
    isGone = true;
  });

  function folderAt({ path, config }: Place): KnownFolder {
    let folder = folders.get(path);
    if (!folder) {
      folder = { isOpen: config.flat ?? false, isOutdated: true };
      folders.set(path, folder);
    }
    return folder;
  }

  function draw(): void {
    if (isGone) return;
    rows.value = rowsOf(folders);
    renew(top, loadTop);
    for (const node of rows.value) if (node.isOpen) renew(folderAt(node), node.config.loadData);
  }

  function renew(folder: KnownFolder, load: Load): void {
    if (folder.isOutdated) folder.reading ??= read(folder, load);
  }

  async function read(folder: KnownFolder, load: Load): Promise<void> {
    const slow = setTimeout(() => {
      if (folder.children) return;
      folder.note = "loading";
      draw();
    }, SLOW_MS);
    try {
      // What has changed meanwhile is read once more.
      while (folder.isOutdated) {
        folder.isOutdated = false;
        const children = (await load?.()) ?? [];
        if (children !== "notReady") folder.children = children;
        // How far the whole directory is, its host shows.
        folder.note = folder.children || folder === top ? undefined : "loading";
      }
    } catch (cause) {
      logFault("A folder of the directory could not be read", cause);
      folder.isOutdated = false;
      folder.note = "failed";
    }
    clearTimeout(slow);
    folder.reading = undefined;
    draw();
  }

  function outdate(folder: KnownFolder): void {
    folder.isOutdated = true;
    if (folder.note === "failed") folder.note = folder.children ? undefined : "loading";
  }

  /** Whoever refuses has explained it. */
  async function mayOpen(node: Place): Promise<boolean> {
    const { isLeaf, forbidden, checkExpandAuth } = node.config;
    if (isLeaf || forbidden) return false;
    if (!checkExpandAuth) return true;
    const folder = folderAt(node);
    if (folder.isAsking) return false;
    folder.isAsking = true;
    try {
      return await checkExpandAuth();
    } finally {
      folder.isAsking = false;
    }
  }

  /** Resolves when its rows are there. */
  async function open(folder: KnownFolder): Promise<void> {
    folder.isOpen = true;
    if (folder.note === "failed") outdate(folder);
    draw();
    await folder.reading;
  }

  function close(node: TreeNode): void {
    if (node.config.forbiddenClose) return;
    folderAt(node).isOpen = false;
    draw();
  }

  draw();

  return {
    rows,

    /** One that could not be read is not closed but tried again. */
    async toggle(node: TreeNode): Promise<void> {
      const folder = folderAt(node);
      if (folder.isOpen && (folder.note !== "failed" || folder.children)) close(node);
      else if (await mayOpen(node)) await open(folder);
    },
    close,

    /** What could not be read. Without a folder: the top rows. */
    retry(node?: TreeNode): void {
      outdate(node ? folderAt(node) : top);
      draw();
    },

    /** What stands below the folders with these ids has changed. It is read at once where it can be seen. */
    refresh(isAffected: (id: string) => boolean): void {
      for (const [path, folder] of folders) {
        if (isAffected(path.slice(path.lastIndexOf("/") + 1))) outdate(folder);
      }
      draw();
    },

    /** Opens whatever is above a row. False when there is none. */
    async reveal(path: string): Promise<boolean> {
      const ids = path.split("/");
      const last = ids.pop();
      let above = TOP;
      let folder = top;
      await open(top);
      for (const id of ids) {
        const config = folder.children?.find(({ nodeId }) => nodeId === id);
        if (!config) return false;
        above = pathOf(config, above);
        const node = { path: above, config };
        folder = folderAt(node);
        if (!folder.isOpen && !(await mayOpen(node))) return false;
        await open(folder);
      }
      return folder.children?.some(({ nodeId }) => nodeId === last) ?? false;
    },
  };
}
