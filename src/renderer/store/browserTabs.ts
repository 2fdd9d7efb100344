import { nextTick } from "vue";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow, ipcGetCurrentIsMainWin, ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import type { MovedWorkbench, WorkbenchTag } from "../../bridge/workbench.ts";
import { BrowserFromType } from "../../common/browserWindows.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { WorkbenchMode, WorkbenchType } from "../../common/workbench.ts";
import { agrees, toast } from "../lib/appHelper.ts";
import { openBrowser, openWorkbench } from "../lib/browserWindows.ts";
import { t } from "../lib/translator.ts";
import { useWorkbench } from "./modules/Workbench.ts";
import { openPageOf, type TabPlace } from "./openPages.ts";
import { failUnanswered } from "./unanswered.ts";

/** Moves a tab into a window of its own. The tab stays where it is when there are too many windows. */
export async function openBrowserWithTag({ tag, workbench }: TabPlace): Promise<void> {
  const id = await withPages(workbench, [tag], ([tag]) => openBrowser({ tag, from: BrowserFromType.workbenchTag }));
  if (id !== undefined) await removeBrowserTag({ tag, workbench });
}

/** Tabs on their way into another window. A second click must not call their pages back. */
const moving = new Set<WorkbenchTag["tagId"]>();

/**
 * Moves the pages of these tabs with all that is written in them. They stay where they are when no other window takes
 * them.
 */
async function withPages<Answer>(
  workbench: WorkbenchType,
  tags: WorkbenchTag[],
  move: (tags: WorkbenchTag[]) => Promise<Answer | undefined>,
): Promise<Answer | undefined> {
  if (tags.some(({ tagId }) => moving.has(tagId))) return undefined;
  for (const { tagId } of tags) moving.add(tagId);
  const pages = tags.map((tag) => openPageOf({ tag, workbench }));
  let taken: Answer | undefined;
  try {
    taken = await move(await Promise.all(tags.map(async (tag, at) => ({ ...tag, page: await pages[at]?.leave() }))));
  } finally {
    if (taken === undefined) for (const page of pages) page?.stay();
    for (const { tagId } of tags) moving.delete(tagId);
  }
  return taken;
}

let isAsking = false;

/** Asks about pages that would lose something, and shows the first of them meanwhile. */
export async function mayClose(workbench: WorkbenchType, tags: WorkbenchTag[]): Promise<boolean> {
  if (isAsking) return false;
  const asks = await Promise.all(
    tags.map((tag) =>
      openPageOf({ tag, workbench })
        ?.asksToStay()
        .catch(() => false),
    ),
  );
  const first = tags.find((_, at) => asks[at]);
  if (!first) return true;
  useWorkbench().SET_CURRENTTAG({ type: workbench, tag: first });
  isAsking = true;
  const mayGo = await agrees({ message: t("网页中填写的内容可能尚未保存，确定要关闭吗？") });
  isAsking = false;
  return mayGo;
}

/** Closes a tab for a person, who may be asked first. */
export async function closeTab(place: TabPlace): Promise<void> {
  if (await mayClose(place.workbench, [place.tag])) await removeBrowserTag(place);
}

/** Closes all tabs but this one and the first one of a workbench. One that opens during the question stays. */
export async function closeOtherTabs({ tag, workbench }: TabPlace): Promise<void> {
  const store = useWorkbench();
  const others = (store.workbenchTagsMap[workbench] ?? []).filter(
    (each) => each.tagId !== tag.tagId && !each.isAppHome,
  );
  if (await mayClose(workbench, others)) store.removeOtherTags({ type: workbench, tag, others });
}

/** Closes this window with all its tabs for a person, who may be asked first. */
export async function closeBrowserWindow(workbench: WorkbenchType): Promise<void> {
  if (await mayClose(workbench, useWorkbench().workbenchTagsMap[workbench] ?? [])) closeAtOnce();
}

/** Closes the window without a question. */
function closeAtOnce(): void {
  failUnanswered();
  ipcSend("decidesClosing", false);
  ipcCloseCurrentWindow();
}

/**
 * Closing the last tab closes its window too; the main window is only hidden. Otherwise the page that takes the place of
 * the closed one gets the keys.
 */
export async function removeBrowserTag({ tag, workbench }: TabPlace, how?: { isByItself: boolean }): Promise<void> {
  const store = useWorkbench();
  const tags = store.workbenchTagsMap[workbench] ?? [];
  if (!tags.some(({ tagId }) => tagId === tag.tagId)) return; // it has closed meanwhile
  if (tags.length > 1 && !tag.isAppHome) {
    const wasInFront = store.currentTagMap[workbench]?.tagId === tag.tagId;
    store.removeTag({ type: workbench, tag, ...how });
    const next = store.currentTagMap[workbench];
    await nextTick();
    if (wasInFront && next) openPageOf({ tag: next, workbench })?.focus();
  } else if (await ipcGetCurrentIsMainWin()) ipcSend("closeWindowFromMainWin");
  else if (workbench === WorkbenchType.default) closeAtOnce();
  else ipcCloseCurrentWindow(); // closing the window brings the workbench back into the main window
}

/** Closes the tabs of applications that this person may no longer use. */
export async function closeLostTabs(type: WorkbenchType): Promise<void> {
  const store = useWorkbench();
  for (const tag of store.workbenchTagsMap[type] ?? []) {
    const { appId, isAppHome } = tag;
    if (!appId || isAppHome || store.getAppById(Number(appId))) continue;
    const { code } = await request("workbench/getCorpAppInfo", { appid: appId });
    if (code === 0 || code === UNREACHABLE) continue;
    if (store.currentTagMap[type]?.tagId === tag.tagId) toast(t("该应用已停用，请联系公司管理员"));
    await removeBrowserTag({ tag, workbench: type });
    store.REMOVE_JUSTCLOSE_TAG({ type });
  }
}

/** Moves all of a workbench out of the main window, or brings the window to the front that it has already. */
export async function moveWorkbenchOut(type: WorkbenchType, homeTag?: WorkbenchTag): Promise<void> {
  const store = useWorkbench();
  const { tags, ...moved } = movedWorkbench(type);
  const all = tags.length > 0 || !homeTag ? tags : [homeTag];
  const id = await withPages(type, all, (tags) => openWorkbench({ ...moved, tags }));
  if (id === undefined) return;
  store.SET_WORKBENCH_WIN_MODE({ type, mode: WorkbenchMode.singleMode });
  if (store.currentWorkbench === type) store.SET_CURRENT_WORKBENCH({ type: null });
  store.clearTags({ type });
}

/** The workbench of this window goes back into the main one, which shows it when it is told to. */
export async function dockWorkbench(type: WorkbenchType, needRouter = true): Promise<void> {
  const { tags, ...moved } = movedWorkbench(type);
  const isTaken = await withPages(type, tags, (tags) =>
    ipcInvoke("switchWorkbenchInlineMode", { workbenchData: { ...moved, tags }, needRouter }),
  );
  if (isTaken) closeAtOnce();
}

function movedWorkbench(workbench: WorkbenchType) {
  const { workbenchTagsMap, currentTagMap } = useWorkbench();
  return {
    workbench,
    tags: workbenchTagsMap[workbench] ?? [],
    currentTag: currentTagMap[workbench] ?? undefined,
  } satisfies MovedWorkbench;
}
