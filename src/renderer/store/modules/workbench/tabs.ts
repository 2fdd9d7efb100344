import { computed } from "vue";
import type { WorkbenchTag } from "../../../../bridge/workbench.ts";
import { type WorkbenchMode, WorkbenchType } from "../../../../common/workbench.ts";
import { toast } from "../../../lib/appHelper.ts";
import { t } from "../../../lib/translator.ts";
import type { WorkbenchState } from "./state.ts";
import { addressOf } from "./tags.ts";

interface At {
  type?: WorkbenchType;
}

interface Removal extends At {
  tag: WorkbenchTag;
  /** The page has closed itself, or was only opened for a file. */
  isByItself?: boolean;
}

const MOST_TABS = 10;

/** Tabs are compared by id, because callers pass copies. */
export function tabMutations(state: WorkbenchState) {
  const tagsOf = ({ type = WorkbenchType.default }: At) => state.workbenchTagsMap[type] ?? [];

  function UPDATE_TAGS({ type = WorkbenchType.default, tags = [] }: At & { tags?: WorkbenchTag[] }): void {
    state.workbenchTagsMap[type] = tags;
  }

  function SET_CURRENTTAG({ type = WorkbenchType.default, tag }: At & { tag: WorkbenchTag | null }): void {
    state.currentTagMap[type] = tag;
  }

  function update({ tagId, ...at }: At & { tagId: WorkbenchTag["tagId"] }, told: Partial<WorkbenchTag>): void {
    const tag = tagsOf(at).find((each) => each.tagId === tagId);
    if (tag) Object.assign(tag, told);
  }

  const tabWithSameName = ({ tag: { windowName }, ...at }: At & { tag: WorkbenchTag }) =>
    windowName ? tagsOf(at).find((each) => each.windowName === windowName) : undefined;

  /**
   * A tab that is open already gets the new fields and keeps its place. A page that opens in a window with a name takes
   * the place of the one that is there.
   */
  function ADD_TAG({ tag, ...at }: At & { tag: WorkbenchTag }): void {
    const open = tagsOf(at).find(({ tagId }) => tagId === tag.tagId);
    const former = tabWithSameName({ tag, ...at });
    if (open) Object.assign(open, tag);
    else if (former) UPDATE_TAGS({ ...at, tags: tagsOf(at).map((each) => (each === former ? tag : each)) });
    else UPDATE_TAGS({ ...at, tags: [...tagsOf(at), tag] });
  }

  /**
   * Answers the tab to show when the removed one was in front: the next one, else the one before. After a page that has
   * closed by itself, such as a printed bill, people go on where they were when it opened.
   */
  function REMOVE_TAG({ tag, isByItself, ...at }: Removal): WorkbenchTag | undefined {
    const { type = WorkbenchType.default } = at;
    const tags = tagsOf(at);
    const place = tags.findIndex(({ tagId }) => tagId === tag.tagId);
    const closed = tags[place];
    if (!closed || closed.isAppHome) return undefined;
    // A page that was written by another page cannot be loaded again, unless it has gone to an address since.
    if (!/^(?:about|blob):/.test(closed.reachedUrl || addressOf(closed))) state.justCloseTagMap[type] = closed;
    UPDATE_TAGS({ type, tags: tags.toSpliced(place, 1) });
    if (state.currentTagMap[type]?.tagId !== tag.tagId) return undefined;
    const former = isByItself && tags.find(({ tagId }) => tagId === closed.openedFrom);
    return former || (tags[place + 1] ?? tags[place - 1]);
  }

  function REMOVE_JUSTCLOSE_TAG({ type = WorkbenchType.default }: At): void {
    state.justCloseTagMap[type] = null;
  }

  /** Opens a tab, or shows the one that is open already. Answers false when there are too many; the person is told. */
  function setCurrTag({ tag, ...at }: At & { tag: WorkbenchTag }): boolean {
    const isOpen = tagsOf(at).some(({ tagId }) => tagId === tag.tagId);
    if (!isOpen && !tabWithSameName({ tag, ...at }) && tagsOf(at).length >= MOST_TABS) {
      toast(t("最多打开{a}个标签页", { a: MOST_TABS }));
      return false;
    }
    const openedFrom = state.currentTagMap[at.type ?? WorkbenchType.default]?.tagId;
    ADD_TAG({ ...at, tag: isOpen ? tag : { ...tag, openedFrom } });
    SET_CURRENTTAG({ ...at, tag });
    return true;
  }

  return {
    currentTag: computed(() => state.currentWorkbench && state.currentTagMap[state.currentWorkbench]),
    currentWorkbenchTags: computed(() => (state.currentWorkbench ? tagsOf({ type: state.currentWorkbench }) : [])),

    SET_CURRENT_WORKBENCH({ type }: { type: WorkbenchType | null }): void {
      state.currentWorkbench = type;
    },

    SET_WORKBENCH_WIN_MODE({ type = WorkbenchType.default, mode }: At & { mode: WorkbenchMode }): void {
      state.workbenchModeMap[type] = mode;
    },

    UPDATE_TAGS,
    SET_CURRENTTAG,
    ADD_TAG,
    tabWithSameName,
    REMOVE_TAG,
    setCurrTag,

    UPDATE_TAG_WEBTITLE({ title, ...tab }: Parameters<typeof update>[0] & { title: string }): void {
      update(tab, { webTitle: title });
    },
    UPDATE_TAG_WEBFINISHLOAD({ webFinishLoad, ...tab }: Parameters<typeof update>[0] & { webFinishLoad: boolean }) {
      update(tab, { webFinishLoad });
    },
    UPDATE_TAG_FAVICON({ favicon, ...tab }: Parameters<typeof update>[0] & { favicon: string }): void {
      update(tab, { favicon });
    },
    UPDATE_TAG_REACHED({ url, ...tab }: Parameters<typeof update>[0] & { url: string }): void {
      update(tab, { reachedUrl: url });
    },
    /**
     * Removes what a tab was opened with, such as a posted form, after the page was loaded. Otherwise opening it again
     * would send the form twice.
     */
    FORGET_TAG_START(tab: Parameters<typeof update>[0]): void {
      update(tab, { post: undefined, storage: undefined, page: undefined });
    },

    removeTag({ type, ...removal }: Removal): void {
      const next = REMOVE_TAG({ type, ...removal });
      if (next) SET_CURRENTTAG({ type, tag: next });
    },

    removeOtherTags({ tag, others, ...at }: At & { tag: WorkbenchTag; others: readonly WorkbenchTag[] }): void {
      const closed = new Set(others.map(({ tagId }) => tagId));
      UPDATE_TAGS({ ...at, tags: tagsOf(at).filter(({ tagId }) => !closed.has(tagId)) });
      SET_CURRENTTAG({ ...at, tag });
    },

    clearTags({ type }: { type: WorkbenchType }): void {
      UPDATE_TAGS({ type });
      SET_CURRENTTAG({ type, tag: null });
    },

    REMOVE_JUSTCLOSE_TAG,

    /** Opens the tab that was closed last. Older ones are not kept. */
    reopenJustCloseTag({ type = WorkbenchType.default }: At): void {
      const tag = state.justCloseTagMap[type];
      if (tag && setCurrTag({ type, tag })) REMOVE_JUSTCLOSE_TAG({ type });
    },
  };
}
