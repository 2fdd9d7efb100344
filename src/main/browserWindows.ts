import type { Bounds, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { BrowserWinData, WindowParams } from "../bridge/windowParams.ts";
import { BrowserFromType, MOST_BROWSER_WINDOWS, TOO_MANY_BROWSER_WINDOWS } from "../common/browserWindows.ts";
import type { WorkbenchType } from "../common/workbench.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { noBrowserWindows, sharedObject } from "./sharedObject.ts";
import { movePages } from "./webViews.ts";
import type { WindowManager } from "./windowManager.ts";

const USUAL_SIZE = { width: 1000, height: 640 };
/** The smallest size of a window that shows a single page. Such a page chooses its size itself. */
const SMALLEST = { minWidth: 360, minHeight: 240 };

interface Surroundings {
  shell: Pick<Shell, "window" | "webViews">;
  manager: WindowManager;
  settings: Pick<HostSettings, "load" | "setItem">;
}

/**
 * Marks a window that shows a single page and takes no further tabs. It stands in the place of the time at which the
 * window was last used.
 */
const TAKES_NONE = 0;

export type BrowserWindows = ReturnType<typeof createBrowserWindows>;

/**
 * Opens the windows for web pages. Several windows can ask for a page at the same time, so only the host decides
 * whether it becomes a tab of an open window.
 */
export function createBrowserWindows({ shell, manager, settings }: Surroundings) {
  /** The window that is being opened. Pages asked for meanwhile wait for it and become its tabs. */
  let opening: Promise<unknown> | undefined;

  /**
   * Opens the page and answers with the id of its window, or with nothing when an open window shows it in a further
   * tab.
   */
  async function show({ browserWinData, ...given }: WindowParams["browser"] & Partial<Bounds>) {
    const { from = BrowserFromType.default, isAlone } = browserWinData;
    if (!isAlone && from !== BrowserFromType.workbenchTag) {
      while (opening) await opening;
      const { latestWinId, workbenchWinIdMap } = sharedObject.browserManagerData;
      const workbench = browserWinData.workbenchData?.workbench;
      const takes = shell.window((workbench ? workbenchWinIdMap[workbench] : latestWinId) ?? -1);
      if (takes) {
        const { tag } = browserWinData;
        if (tag?.page) await movePages(shell.webViews, [tag], takes);
        manager.showAgain(takes, "browser", { news: browserWinData });
        note(takes.id);
        return undefined;
      }
    }
    if (sharedObject.browserManagerData.waitOpenCount >= MOST_BROWSER_WINDOWS) return TOO_MANY_BROWSER_WINDOWS;
    const opened = openNew(browserWinData, given);
    const ended = opened
      .catch(() => {})
      .then(() => {
        if (opening === ended) opening = undefined;
      });
    opening = ended;
    return opened;
  }

  async function openNew(browserWinData: BrowserWinData, given: Partial<Bounds>) {
    const { isAlone } = browserWinData;
    const known = sharedObject.browserManagerData;
    known.waitOpenCount += 1;
    try {
      const [{ workArea: display }, kept] = await Promise.all([manager.pointerDisplay(), keptSize()]);
      // Earlier clients kept the size of the screen for a maximised window.
      const fillsDisplay = kept.width >= display.width && kept.height >= display.height;
      const usual = fillsDisplay ? { ...USUAL_SIZE, isMaximized: true } : kept;
      const width = Math.min(given.width ?? usual.width, display.width);
      const height = Math.min(given.height ?? usual.height, display.height);
      const x = given.x ?? Math.round(display.x + (display.width - width) / 2);
      const y = given.y ?? Math.round(display.y + (display.height - height) / 2);
      const id = await manager.openWin("browser", {
        params: { browserWinData },
        news: browserWinData,
        option: { x, y, width, height, ...(isAlone && SMALLEST) },
        isOneOfMany: true,
      });
      const window = shell.window(id ?? -1);
      if (!window) throw new Error("The window has closed before its page was there");
      const isMaximized = usual.isMaximized === true && !isAlone && !given.width;
      if (isMaximized) window.maximize();
      const { tag, workbenchData } = browserWinData;
      await movePages(shell.webViews, workbenchData?.tags ?? (tag ? [tag] : []), window);
      const workbench = workbenchData?.workbench;
      if (workbench) known.workbenchWinIdMap[workbench] = window.id;
      if (known === sharedObject.browserManagerData) follow(window, { width, height, isMaximized }, isAlone);
      else window.destroy(); // the person has signed out meanwhile
      return id;
    } catch (error) {
      known.waitOpenCount -= 1;
      throw error;
    }
  }

  async function keptSize(): Promise<Size & { isMaximized?: boolean }> {
    const document = await settings.load();
    const user = document.lastLoginUserId;
    return (user && document[user]?.browserWinSize) || USUAL_SIZE;
  }

  function follow(window: ShellWindow, opened: Size & { isMaximized: boolean }, isAlone = false): void {
    const { id } = window;
    window.once("closed", () => forget(id));
    if (isAlone) {
      sharedObject.browserManagerData.winIdsMap[id] = TAKES_NONE;
      return;
    }
    note(id);
    window.on("focus", () => note(id));
    window.on("close", () => {
      const isMaximized = window.isMaximized();
      if (isMaximized && opened.isMaximized) return; // on a larger display it has the size that is kept
      const isLarge = isMaximized || window.isFullScreen();
      void settings.setItem("browserWinSize", { ...window.getBounds(), ...(isLarge && opened), isMaximized });
    });
  }

  function note(id: WindowId): void {
    const known = sharedObject.browserManagerData;
    known.winIdsMap[id] = performance.now();
    known.latestWinId = id;
  }

  function forget(id: WindowId): void {
    const known = sharedObject.browserManagerData;
    if (!(id in known.winIdsMap)) return;
    delete known.winIdsMap[id];
    known.waitOpenCount -= 1;
    for (const [workbench, has] of Object.entries(known.workbenchWinIdMap)) {
      if (has === id) delete known.workbenchWinIdMap[workbench as WorkbenchType];
    }
    const takers = Object.entries(known.winIdsMap).filter(([, usedAt]) => usedAt !== TAKES_NONE);
    const [latest] = takers.toSorted(([, one], [, other]) => other - one);
    known.latestWinId = latest && Number(latest[0]);
  }

  return {
    show,
    /**
     * Called when another person signs in. Windows that are still being opened for the last one are closed as soon as
     * they exist.
     */
    forgetAll(): void {
      sharedObject.browserManagerData = noBrowserWindows();
    },
  };
}
