/*
 * Builds the context menu of one workbench tab from the state of the store at the moment of
 * opening. The entries are collected in parts that depend on the kind of tab and the number of
 * tabs, then joined with separators.
 */
import type { WorkbenchTag } from "../../../bridge/workbench.ts";
import { WorkbenchMode, WorkbenchType } from "../../../common/workbench.ts";
import { type Item, showMenu } from "../../lib/contextMenu.ts";
import { Event } from "../../lib/event.ts";
import { t } from "../../lib/translator.ts";
import { closeOtherTabs, closeTab, openBrowserWithTag } from "../../store/browserTabs.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";
import { isConversationTag, isWebTag } from "../../store/modules/workbench/tags.ts";

/** Opens the menu of a tab. The first tab of a workbench cannot be moved or closed. */
export function openTabMenu(tag: WorkbenchTag, type: WorkbenchType): void {
  const store = useWorkbench();
  const count = store.workbenchTagsMap[type]?.length ?? 0;
  const isInline = type !== WorkbenchType.default && store.workbenchModeMap[type] !== WorkbenchMode.singleMode;
  const place = { tag, workbench: type };
  /** The tab may close while its menu is open. */
  const item = (label: string, act: () => void): Item => ({
    label,
    // Looks the tab up again by its id at the time of the click, so an entry does nothing once the
    // tab is gone.
    click: () => store.workbenchTagsMap[type]?.some(({ tagId }) => tagId === tag.tagId) && act(),
  });

  const reload = item(t("刷新"), () => Event.$emit("appWebViewRefresh", tag));
  const close = item(t("关闭标签页"), () => closeTab(place));
  const closeOthers = item(t("关闭其他标签页"), () => closeOtherTabs(place));
  const moveOut = item(t("在独立窗口中打开"), () => openBrowserWithTag(place));

  const canMoveOut = isInline && (isWebTag(tag) || isConversationTag(tag));
  // A home tab can close others from two tabs on, another tab only from three, because the first
  // one stays.
  const parts: Item[][] = tag.isAppHome
    ? [isWebTag(tag) ? [reload] : [], count > 1 ? [closeOthers] : []]
    : [isWebTag(tag) ? [reload] : [], count > 2 ? [close, closeOthers] : [close], canMoveOut ? [moveOut] : []];
  // Empty parts go first, otherwise a separator could open the menu.
  const items = parts
    .filter((part) => part.length > 0)
    .flatMap((part, at) => (at > 0 ? [{ type: "separator" } as const, ...part] : part));
  if (items.length > 0) showMenu(items);
}
