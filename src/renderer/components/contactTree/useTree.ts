import { onScopeDispose, shallowRef, watch } from "vue";
import type { Children, NodeConfig } from "../../lib/directory/nodes.ts";
import { logFault } from "../../lib/log.ts";
import { type Folder, pathOf, rowsOf, TOP, type TreeNode } from "./node.ts";

/** Only loading that takes longer than this is shown. */
const SLOW_MS = 200;

interface KnownFolder extends Folder {
  /** The folder was never read, or has changed. */
  isOutdated: boolean;
  reading?: Promise<void>;
  /** The permission for opening it is being checked. */
  isAsking?: boolean;
}

type Place = Pick<TreeNode, "path" | "config">;
type Load = NodeConfig["loadData"];
export type Tree = ReturnType<typeof useTree>;

/**
 * The rows of a tree and the state of its folders. Events only mark folders as open or outdated. Then each outdated
 * folder in sight is read, one reading at a time. While the whole tree is hidden, changes wait until it is shown: in a
 * large organisation they come all day, and reading thousands of people would delay what somebody does elsewhere.
 */
export function useTree(loadTop: () => Promise<Children>, isInSight: () => boolean) {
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
      // A change during the reading is read once more.
      while (folder.isOutdated) {
        folder.isOutdated = false;
        const children = (await load?.()) ?? [];
        if (children !== "notReady") folder.children = children;
        // The view around the tree shows how much of the directory is loaded.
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

  /** If it may not be opened, the person has been told why. */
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

  /** Resolves when its rows have been read. */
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
  watch(isInSight, (isShown) => isShown && draw());

  return {
    rows,

    /** A folder that could not be read is read again instead of closed. */
    async toggle(node: TreeNode): Promise<void> {
      const folder = folderAt(node);
      if (folder.isOpen && (folder.note !== "failed" || folder.children)) close(node);
      else if (await mayOpen(node)) await open(folder);
    },
    close,

    /** Reads a failed folder again; without one, the top rows. */
    retry(node?: TreeNode): void {
      outdate(node ? folderAt(node) : top);
      draw();
    },

    /** Marks folders with these ids as outdated. Those in sight are read at once. */
    refresh(isAffected: (id: string) => boolean): void {
      for (const [path, folder] of folders) {
        if (isAffected(path.slice(path.lastIndexOf("/") + 1))) outdate(folder);
      }
      if (isInSight()) draw();
    },

    /** Opens all folders above a row. False when the row does not exist. */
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
