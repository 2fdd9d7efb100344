import { ipcCloseCurrentWindow, ipcGetCurrentIsMainWin, ipcSend } from "../../bridge/pageHelpers.ts";
import type { WorkbenchTag } from "../../bridge/workbench.ts";
import { BrowserFromType } from "../../common/browserWindows.ts";
import type { WorkbenchType } from "../../common/workbench.ts";
import { openBrowser } from "../lib/browserWindows.ts";
import { useWorkbench } from "./modules/Workbench.ts";

interface Place {
  tag: WorkbenchTag;
  workbench: WorkbenchType;
}

/** Moves a tab into a window of its own. It stays where it is when there are too many windows. */
export async function openBrowserWithTag({ tag, workbench }: Place): Promise<void> {
  const id = await openBrowser({ tag, from: BrowserFromType.workbenchTag });
  if (id !== undefined && id >= 0) await removeBrowserTag({ tag, workbench });
}

/** The last tab takes its window along; the main window is only put away. */
export async function removeBrowserTag({ tag, workbench }: Place): Promise<void> {
  const store = useWorkbench();
  const tags = store.workbenchTagsMap[workbench] ?? [];
  if (tags.length > 1 && !tag.isAppHome) store.removeTag({ type: workbench, tag });
  else if (await ipcGetCurrentIsMainWin()) ipcSend("closeWindowFromMainWin");
  else ipcCloseCurrentWindow();
}
